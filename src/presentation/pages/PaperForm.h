#pragma once

#include <document/DocumentEnums.h>
#include <presentation/pages/PaperColor.h>
#include <presentation/ViewType.h>

class IAppContext;
class ISettings;

// Look of new pages, as selected in a PaperForm.
struct PageBackground {
    bool isPattern = false;
    ColorComponents color = 0xFFFFFFFF;
    PageOverlayMode pattern = PageOverlayMode::Notebook;

    static PageBackground ofNewDocuments(const ISettings& settings); // as stored in the settings
};

// Base of all forms for new pages. It contains their look: a plain color, or a pattern of lines or squares.
class PaperForm : public ViewModelPartBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a view model.")
    PROPERTY(bool, isPattern, setIsPattern)
    Q_PROPERTY(PaperColor* selectedColor READ selectedColorInQml CONSTANT)
    SELECTION(PageOverlayMode, selectedBackgroundPattern)

public:
    PaperForm(IAppContext& context, const std::vector<ColorOption>& colors);

    PaperColor selectedColor;

    PageBackground background() const;
    // Selects the first pattern if that of `background` is not available.
    void setBackground(const PageBackground& background);

protected:
    IAppContext& _context;

private:
    PaperColor* selectedColorInQml() { return &selectedColor; }
};
