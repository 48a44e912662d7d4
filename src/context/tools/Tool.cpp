#include <context/tools/Tool.h>

#include <context/tools/ToolKind.h>
#include <framework/KnownValue.h>

std::shared_ptr<Tool> Tool::createNew(ToolType type, ProportionF opacity, UFloat thickness, ColorComponents color)
{
    auto tool = makeShared<Tool>();
    tool->id = QUuid::createUuid();
    tool->type = type;
    tool->opacity.set(opacity);
    tool->thickness.set(thickness);
    tool->color.set(color);
    return tool;
}

// The file contains the opacity in percent.
QJsonObject Tool::toJson() const
{
    return {{"Opacity", double(opacity.value() * 100)}, {"Thickness", double(thickness.value())},
        {"Color", color.value().toJson()}, {"Id", id.toString(QUuid::WithoutBraces)}, {"Type", int(type)}};
}

void Tool::readJson(const QJsonObject& json)
{
    type = ToolType(json["Type"].toInt());
    if (!ToolKind::find(type))
        throw LaterVersionError(QStringLiteral("There is no such tool in this version."));
    opacity.set(ProportionF::clamp(float(json["Opacity"].toDouble()) / 100));
    thickness.set(UFloat::clamp(float(json["Thickness"].toDouble())));
    color.set(ColorComponents::fromJson(json["Color"]));
    id = QUuid(json["Id"].toString());
    if (id.isNull())
        id = QUuid::createUuid();
}
