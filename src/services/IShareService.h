#pragma once

#include <services/IFile.h>

// Offers a file to other programs. Does not wait for the user to choose one.
class IShareService {
public:
    virtual ~IShareService() = default;

    virtual Task<> share(std::shared_ptr<IFile> file) = 0;
};
