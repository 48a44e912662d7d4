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

struct ToggleValues : WidgetValues {
    bool isOn = false;
    QString optionName;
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

    bool isChecked() const final { return values<ToggleValues>()->isOn; }

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduRadioButton : public PdfRuduWidgetBase, public virtual IPdfWidgetRadioButton {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    bool isSelected() const final { return values<ToggleValues>()->isOn; }
    QString optionName() const final { return values<ToggleValues>()->optionName; }

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduTextBox : public PdfRuduWidgetBase, public virtual IPdfWidgetTextBox {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    QString text() const final { return values<Values>()->text; }
    bool isPassword() const final { return values<Values>()->isPassword; }
    bool isMultline() const final { return values<Values>()->isMultline; }
    bool isSpellChecked() const final { return values<Values>()->isSpellChecked; }
    CharacterAlignment textAlignment() const final { return values<Values>()->textAlignment; }
    quint32 maxLength() const final { return values<Values>()->maxLength; }
    bool isComb() const final { return values<Values>()->isComb; }
    double fontSize() const final { return values<Values>()->fontSize; }
    int characterSpacing() const final { return values<Values>()->characterSpacing; }

protected:
    struct Values : WidgetValues {
        QString text;
        bool isPassword;
        bool isMultline;
        bool isSpellChecked;
        CharacterAlignment textAlignment;
        quint32 maxLength;
        bool isComb;
        double fontSize;
        int characterSpacing;
    };
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduComboBox : public PdfRuduWidgetBase, public virtual IPdfWidgetComboBox {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

    bool isList() const final { return values<Values>()->isList; }
    std::vector<QString> options() const final { return values<Values>()->options; }
    bool isEditable() const final { return values<Values>()->isEditable; }
    bool isMultiSelect() const final { return values<Values>()->isMultiSelect; }
    std::vector<QString> selected() const final { return values<Values>()->selected; }
    double fontSize() const final { return values<Values>()->fontSize; }

protected:
    struct Values : WidgetValues {
        bool isList;
        std::vector<QString> options;
        bool isEditable;
        bool isMultiSelect;
        std::vector<QString> selected;
        double fontSize;
    };
    std::shared_ptr<AnnotationValues> readValues() const override;
};

class PdfRuduSignature : public PdfRuduWidgetBase, public virtual IPdfWidgetSignature {
public:
    using PdfRuduWidgetBase::PdfRuduWidgetBase;

protected:
    std::shared_ptr<AnnotationValues> readValues() const override;
};
