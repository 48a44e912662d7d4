#pragma once

#include <geometry/IVectorElement2D.h>

#include <QJsonObject>
#include <QUuid>

// Signature that the user has drawn, for insertion into documents.
class Signature {
public:
    QUuid id;
    QString name;
    QString company;
    Path2D path;

    // Stores the drawing in the same form as in the file: curves become lines, and closed outlines are filled with the
    // stroke color.
    void setDrawing(const PathGeometry2D& drawing);

    QJsonObject toJson() const;
    void readJson(const QJsonObject& json);
};
