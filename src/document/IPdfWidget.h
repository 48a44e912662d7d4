#pragma once

#include <document/IPdfAnnotation.h>

// A form field on a page. There are no records of form fields.
class IPdfWidget : public virtual IPdfAnnotation {
public:
    virtual ColorComponents background() const = 0;
    virtual ColorComponents foreground() const = 0;
    virtual ColorComponents stroke() const = 0;
    virtual double strokeThickness() const = 0;
    virtual QString name() const = 0; // of the field
    virtual QString description() const = 0; // for display; empty if the field has none
    virtual bool isReadonly() const = 0;
};

class IPdfWidgetCheckBox : public virtual IPdfWidget {
public:
    virtual bool isChecked() const = 0;
};

class IPdfWidgetRadioButton : public virtual IPdfWidget {
public:
    virtual bool isSelected() const = 0;
    virtual QString optionName() const = 0; // the option that this button selects
};

class IPdfWidgetTextBox : public virtual IPdfWidget {
public:
    virtual QString text() const = 0;
    virtual bool isPassword() const = 0;
    virtual bool isMultline() const = 0;
    virtual bool isSpellChecked() const = 0;
    virtual CharacterAlignment textAlignment() const = 0;
    virtual quint32 maxLength() const = 0;
    virtual bool isComb() const = 0; // draws each character in one of `maxLength` cells
    virtual double fontSize() const = 0;
    virtual int characterSpacing() const = 0;
};

class IPdfWidgetComboBox : public virtual IPdfWidget {
public:
    virtual bool isList() const = 0; // list box: shows its options on the page
    virtual std::vector<QString> options() const = 0;
    virtual bool isEditable() const = 0; // accepts text that is not one of the options
    virtual bool isMultiSelect() const = 0;
    virtual std::vector<QString> selected() const = 0;
    virtual double fontSize() const = 0;
};

class IPdfWidgetSignature : public virtual IPdfWidget { };
