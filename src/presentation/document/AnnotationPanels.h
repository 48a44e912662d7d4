#pragma once

#include <framework/Event.h>
#include <geometry/ColorComponents.h>
#include <presentation/ViewType.h>

// A panel that changes one property of all selected annotations. `isMulti…Selection` is true if their values differ.
class AnnotationPanelBase : public ViewModelBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(AnnotationPanel)
    QML_UNCREATABLE("Belongs to the editor of annotations.")
    PROPERTY(QString, title, setTitle)
};

class ColorSwatchVM : public AnnotationPanelBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the editor of annotations.")
    OBSERVABLE(ColorComponents, selectedColor) // without its opacity
    PROPERTY(bool, isMultiColorSelection, setIsMultiColorSelection)
    PROPERTY(double, selectedOpacity, setSelectedOpacity, 1) // from 0 to 1
    PROPERTY(bool, isMultiOpacitySelection, setIsMultiOpacitySelection)

public:
    // Called by the view when the user picks a value.
    Q_INVOKABLE void pickColor(const QVariant& color) { pickColor(qml::fromVariant<ColorComponents>(color)); }
    void pickColor(ColorComponents color)
    {
        selectedColor.set(color);
        setIsMultiColorSelection(false);
        colorPicked(color);
    }
    Q_INVOKABLE void pickOpacity(double opacity)
    {
        setSelectedOpacity(opacity);
        setIsMultiOpacitySelection(false);
        opacityPicked(opacity);
    }

    Event<ColorComponents> colorPicked;
    Event<double> opacityPicked;
};

class SizeVM : public AnnotationPanelBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the editor of annotations.")
    PROPERTY(double, minSize, setMinSize)
    PROPERTY(double, maxSize, setMaxSize)
    PROPERTY(double, size, setSize)
    PROPERTY(bool, isMultiSizeSelection, setIsMultiSizeSelection)

public:
    // Called by the view when the user picks a value.
    Q_INVOKABLE void pickSize(double size)
    {
        setSize(size);
        setIsMultiSizeSelection(false);
        sizePicked(size);
    }

    Event<double> sizePicked;
};
