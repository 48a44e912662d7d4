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

    // Only straight lines last.
    QJsonObject toJson() const;
    void readJson(const QJsonObject& json);
};
