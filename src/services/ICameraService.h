#pragma once

#include <services/IFile.h>

// Lets the user take and crop a photo. Returns null if the user cancels, or if there is no camera.
class ICameraService {
public:
    virtual ~ICameraService() = default;

    virtual Task<std::shared_ptr<IFile>> capturePhoto() = 0;
    virtual Task<std::shared_ptr<IFile>> capturePhoto(quint32 width, quint32 height) = 0; // pixels
    virtual Task<std::shared_ptr<IFile>> capturePhoto(double ratio) = 0; // width / height
};
