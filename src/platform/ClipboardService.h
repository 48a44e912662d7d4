#pragma once

#include <services/IClipboardService.h>

// Clipboard of the desktop. Use it on the UI thread.
class ClipboardService : public IClipboardService {
public:
    void addText(const QString& text) override;
    Task<std::optional<QString>> tryGetText() override;
    Task<std::vector<std::shared_ptr<IFile>>> tryGetImages() override;
    Task<std::optional<EncodedImage>> tryGetBitmap(ImageFormat format) override;
    void clear() override;

    // `fileExtension` must be in lower case, and start with a dot.
    static bool isSupportedImageExtension(const QString& fileExtension);
};
