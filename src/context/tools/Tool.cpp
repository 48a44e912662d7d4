#include <context/tools/Tool.h>

std::shared_ptr<Tool> Tool::createNew(ToolType type, ProportionF opacity, UFloat thickness, ColorComponents color)
{
    auto tool = makeShared<Tool>();
    tool->id = QUuid::createUuid();
    tool->type = type;
    tool->_opacity.set(opacity);
    tool->_thickness.set(thickness);
    tool->_color.set(color);
    return tool;
}

// Files hold the opacity in percent.
QJsonObject Tool::toJson() const
{
    return {{"Opacity", double(_opacity.value() * 100)}, {"Thickness", double(_thickness.value())},
        {"Color", _color.value().toJson()}, {"Id", id.toString(QUuid::WithoutBraces)}, {"Type", int(type)}};
}

void Tool::readJson(const QJsonObject& json)
{
    _opacity.set(ProportionF::clamp(float(json["Opacity"].toDouble()) / 100));
    _thickness.set(UFloat::clamp(float(json["Thickness"].toDouble())));
    _color.set(ColorComponents::fromJson(json["Color"]));
    id = QUuid(json["Id"].toString());
    if (id.isNull())
        id = QUuid::createUuid();
    type = ToolType(json["Type"].toInt());
}
