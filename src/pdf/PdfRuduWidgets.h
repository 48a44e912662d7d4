#pragma once

#include <document/IPdfWidget.h>
#include <pdf/PdfRuduAnnotationBase.h>

struct WidgetValues : AnnotationValues {
    ColorComponents foreground = ColorPalette::black;
    ColorComponents stroke = ColorPalette::black;
    double strokeThickness = 1;
    QString name;
    QString description;
    bool isReadonly = false;
    std::optional<Angle> rotation; // from /MK, if it is set there
};

// A form field on a page. `PdfRuduDocument::update` changes the field in the file, and then refreshes this object.
class PdfRuduWidgetBase : public PdfRuduAnnotationBase, public virtual IPdfWidget {
public:
    using PdfRuduAnnotationBase::PdfRuduAnnotationBase;

    static constexpr ColorComponents defaultFieldBackground = 0xFFDEE4FF;

    ColorComponents background() const final { return defaultFieldBackground; }
    ColorComponents foreground() const final { return values<WidgetValues>()->foreground; }
    ColorComponents stroke() const final { return values<WidgetValues>()->stroke; }
    double strokeThickness() const final { return values<WidgetValues>()->strokeThickness; }
    Angle rotation() const final;
    QString name() const final { return values<WidgetValues>()->name; }
    QString description() const final { return values<WidgetValues>()->description; }
    bool isReadonly() const final { return values<WidgetValues>()->isReadonly; }

protected:
    void readInto(WidgetValues& values) const;
};

class PdfRuduCheckBox : public PdfRuduWidgetBase, public virtual IPdfWidgetCheckBox {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    bool isChecked() const final;

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduRadioButton : public PdfRuduWidgetBase, public virtual IPdfWidgetRadioButton {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    bool isSelected() const final;
    QString optionName() const final;

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduTextBox : public PdfRuduWidgetBase, public virtual IPdfWidgetTextBox {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    QString text() const final;
    bool isPassword() const final;
    bool isMultline() const final;
    bool isSpellChecked() const final;
    CharacterAlignment textAlignment() const final;
    quint32 maxLength() const final;
    bool isComb() const final;
    double fontSize() const final;
    int characterSpacing() const final;

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduComboBox : public PdfRuduWidgetBase, public virtual IPdfWidgetComboBox {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    bool isList() const final;
    std::vector<QString> options() const final;
    bool isEditable() const final;
    bool isMultiSelect() const final;
    std::vector<QString> selected() const final;
    double fontSize() const final;

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduSignature : public PdfRuduWidgetBase, public virtual IPdfWidgetSignature {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};
