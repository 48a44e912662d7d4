#pragma once

#include <document/DocumentEnums.h>
#include <presentation/pages/PaperColor.h>
#include <presentation/ViewType.h>

class IAppContext;
class ISettings;

// What somebody has chosen in such a form.
struct PaperLook {
    bool isPattern = false;
    ColorComponents color = 0xFFFFFFFF;
    PageOverlayMode pattern = PageOverlayMode::Notebook;

    static PaperLook ofNewDocuments(const ISettings& settings); // as the user has stored it
};

// What new pages look like: plain in some colour, or with lines or squares. All forms for new pages have this part.
class PaperForm : public ViewModelPartBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a view model.")
    PROPERTY(bool, isPattern, setIsPattern)
    Q_PROPERTY(PaperColor* selectedColor READ selectedColorInMarkup CONSTANT)
    SELECTION(PageOverlayMode, selectedBackgroundPattern)

public:
    PaperForm(IAppContext& context, const std::vector<ColorOption>& colors);

    PaperColor selectedColor;

    PaperLook look() const;
    void setLook(const PaperLook& look); // a pattern that is not offered gives way to the first one

protected:
    IAppContext& _context;

private:
    PaperColor* selectedColorInMarkup() { return &selectedColor; }
};
