#pragma once

#include <services/IFile.h>

// Offers a file to the desktop's other programs; nobody waits for what the user does with it.
class IShareService {
public:
    virtual ~IShareService() = default;

    virtual Task<> share(std::shared_ptr<IFile> file) = 0;
};
