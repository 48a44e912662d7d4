#pragma once

#include <services/IShareService.h>

// Attaches a file to a new mail in the user's mail program, mostly through the desktop portal. If that fails, shows the
// file in its folder.
class ShareService : public IShareService {
public:
    Task<> share(std::shared_ptr<IFile> file) override;
};
