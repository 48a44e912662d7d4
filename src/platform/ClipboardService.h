#pragma once

#include <services/IClipboardService.h>

// The desktop's clipboard. Called on the UI thread.
class ClipboardService : public IClipboardService {
public:
    void addText(const QString& text) override;
    Task<std::optional<QString>> tryGetText() override;
    Task<std::vector<std::shared_ptr<IFile>>> tryGetImages() override;
    Task<std::optional<EncodedImage>> tryGetBitmap(ImageFormat format) override;
    void clear() override;

    static bool isSupportedImageExtension(const QString& fileExtension); // with its dot, and in small letters
};
