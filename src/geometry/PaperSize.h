#pragma once

#include <geometry/Dimensions.h>
#include <geometry/Length.h>

#include <QObject>
#include <QtQml/qqmlregistration.h>

namespace PageTypes {
Q_NAMESPACE
QML_NAMED_ELEMENT(PageType)
enum class PageType : quint8 {
    Custom = 0,
    A0 = 1,
    A1 = 2,
    A2 = 3,
    A3 = 4,
    A4 = 5,
    A5 = 6,
    B0 = 7,
    B1 = 8,
    B2 = 9,
    B3 = 10,
    B4 = 11,
    B5 = 12,
    USLegal = 13,
    USLetter = 14,
};
Q_ENUM_NS(PageType)
} // namespace PageTypes
using PageTypes::PageType;

// The size of a page in PDF points. `type` is the standard size that it matches in portrait or landscape, such as A4.
class PaperSize {
public:
    PaperSize() = default;
    // The standard size in portrait; empty for `Custom`.
    explicit PaperSize(PageType type);
    PaperSize(const Dimensions& dimensions);
    PaperSize(UDouble width, UDouble height) : PaperSize(Dimensions(width, height)) { }

    const Dimensions& dimensions() const { return _dimensions; }
    operator const Dimensions&() const { return _dimensions; }
    // Only exact sizes have a type: 595 × 842 is A4, but 210 × 297 mm converted to points is `Custom`.
    PageType type() const { return _type; }
    bool isLandscape() const { return _dimensions.isWide(); }
    bool isEmpty() const { return _dimensions.area() == 0; }
    PaperSize rotated() const { return _dimensions.rotated(); }
    Dimensions as(LengthUnit unit) const;

    // Portrait and landscape are different sizes. To find a size in a list, compare types or use
    // `Dimensions::isEquivalent`.
    bool operator==(const PaperSize& other) const { return _dimensions == other._dimensions; }
    std::partial_ordering operator<=>(const PaperSize& other) const { return _dimensions <=> other._dimensions; }

private:
    Dimensions _dimensions;
    PageType _type = PageType::Custom;
};
