#pragma once

#include <context/tools/ToolType.h>
#include <framework/Observable.h>
#include <framework/SharedObject.h>
#include <geometry/ColorComponents.h>

#include <QJsonObject>
#include <QUuid>

// Tool with the properties that the user has chosen.
class Tool : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made by the tools controller.")
    Q_PROPERTY(ToolTypes::ToolType type MEMBER type CONSTANT)
    OBSERVABLE(ProportionF, opacity)
    OBSERVABLE(UFloat, thickness) // stroke width, or font size
    OBSERVABLE(ColorComponents, color)

public:
    static std::shared_ptr<Tool> createNew(ToolType type, ProportionF opacity, UFloat thickness, ColorComponents color);

    ColorComponents colorWithOpacity() const { return color.value().withOpacity(opacity.value()); }

    QUuid id;
    ToolType type = ToolType::Signature;

    QJsonObject toJson() const;
    void readJson(const QJsonObject& json); // clamps numbers that are out of range
};
