#pragma once

#include <QSize>
#include <services/ICameraService.h>
#include <services/IDialogService.h>
#include <services/IFileService.h>

// Takes photos with the computer's camera, in a dialog that shows the live image, and then lets the user crop the
// photo. If there is no camera, shows a message, and returns null.
class CameraService : public ICameraService {
public:
    CameraService(std::shared_ptr<IFileService> files, std::shared_ptr<IDialogService> dialogs)
        : _files(std::move(files)), _dialogs(std::move(dialogs))
    {
    }

    Task<std::shared_ptr<IFile>> capturePhoto() override { return capture(0, {}); }
    Task<std::shared_ptr<IFile>> capturePhoto(quint32 width, quint32 height) override;
    Task<std::shared_ptr<IFile>> capturePhoto(double ratio) override { return capture(ratio, {}); }

private:
    Task<std::shared_ptr<IFile>> capture(double ratio, QSize size);

    const std::shared_ptr<IFileService> _files;
    const std::shared_ptr<IDialogService> _dialogs;
};
