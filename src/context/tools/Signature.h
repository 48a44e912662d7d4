#pragma once

#include <geometry/IVectorElement2D.h>

#include <QJsonObject>
#include <QUuid>

// A signature that the user drew once, to be put into documents.
class Signature {
public:
    QUuid id;
    QString name;
    QString company;
    Path2D path;

    // Takes what was drawn in the way in which it lasts: as straight lines, and outlines filled in the stroke's colour.
    void setDrawing(const PathGeometry2D& drawing);

    QJsonObject toJson() const;
    void readJson(const QJsonObject& json);
};
