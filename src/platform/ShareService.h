#pragma once

#include <services/IShareService.h>

// Hands a file to the user's mail program, through the desktop's portal; where there is none, shows it in its folder.
class ShareService : public IShareService {
public:
    Task<> share(std::shared_ptr<IFile> file) override;
};
