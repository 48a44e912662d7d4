#pragma once

#include <services/IFile.h>

// Passes a file to another program, such as the user's mail program.
class IShareService {
public:
    virtual ~IShareService() = default;

    virtual Task<> share(std::shared_ptr<IFile> file) = 0;
};
