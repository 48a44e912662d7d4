#pragma once

// What the page manager asks of the workspace. The commands that lead to other screens, it takes from IMain.
class IPageManagerVmDelegate {
public:
    virtual ~IPageManagerVmDelegate() = default;

    virtual int getCurrentPage() const = 0;
    virtual void changePage(int pageNumber) = 0; // the way back is remembered
};
