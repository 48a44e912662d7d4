#pragma once

// Interface that the workspace implements for the page manager, in addition to the commands of IMain.
class IPageManagerVmDelegate {
public:
    virtual ~IPageManagerVmDelegate() = default;

    virtual int getCurrentPage() const = 0;
    virtual void changePage(int pageNumber) = 0; // adds the jump to the navigation history
};
