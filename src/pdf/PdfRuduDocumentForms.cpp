#include <pdf/PdfRuduDocument.h>

#include <engine/Field.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduPage.h>

#include <map>
#include <unordered_set>

namespace {

// Refreshes and reports all widgets that a change affects. A field can have several widgets, and radio buttons deselect
// each other.
void reportWidgets(const PdfRuduDocument& document, const rudu::Field& field, DocumentChanges& changes)
{
    std::map<int, std::unordered_set<int>> widgets; // object numbers by page number
    for (const auto& [shown, page] : field.affectedWidgets())
        widgets[page.number()].insert(shown.widget().obj().number());
    widgets.erase(0);
    for (const auto& [pageNumber, numbers] : widgets) {
        const auto page = document.livePage(quint32(pageNumber));
        for (const auto& annotation : page->annotations()) {
            if (!numbers.contains(annotation->ruduObject().number()))
                continue;
            annotation->refreshAnnotationWrapper();
            changes.annotations(page, PageElementAction::Update).addElement(annotation);
        }
    }
}

template <class T>
void updateField(PdfRuduDocument& document, const IPdfWidget& widget, void (rudu::Field::*set)(T), T value)
{
    document.edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const auto annotation = document.livePage(widget.page())->liveAnnotation(widget);
        Guard::isTrue(annotation != nullptr, QStringLiteral("The form field is not in the document."), "widget");
        rudu::Field field = annotation->ruduAnnotation().field();
        if (field.has(rudu::FieldFlag::ReadOnly))
            throw InvalidOperationError(QStringLiteral("The field is read-only."));
        (field.*set)(value);
        try {
            field.refreshAppearance();
        } catch (...) {
            reportWidgets(document, field, changes); // the value was changed in spite of the failure
            throw;
        }
        reportWidgets(document, field, changes);
    });
}

} // namespace

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetTextBox>& textBox, const QString& newValue)
{
    updateField<const QString&>(*this, *textBox, &rudu::Field::setText, newValue);
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetComboBox>& comboBox, const std::vector<QString>& selected)
{
    updateField(*this, *comboBox, &rudu::Field::setSelected, selected);
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetCheckBox>& checkBox, bool isChecked)
{
    updateField(*this, *checkBox, &rudu::Field::setOn, isChecked);
}

void PdfRuduDocument::update(const std::shared_ptr<IPdfWidgetRadioButton>& radioButton, bool isSelected)
{
    updateField(*this, *radioButton, &rudu::Field::setOn, isSelected);
}
