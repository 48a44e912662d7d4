#pragma once

#include <geometry/IVectorGraphic.h>

// The patterns of notebook pages. They are laid out upwards from the lower edge; the matrix of a page's pattern turns
// them over, so that they start at its top.

enum class RuledPaperType : qint32 { College = 0, Narrow = 1, Legal = 2, Gregg = 3, Pitman = 4 };

class RuledPaper : public IVectorGraphic {
public:
    double spacing = 0;
    // From the left edge to the margin line; 0 means none.
    double margin = 0;
    UFloat thickness;
    ColorComponents ruleColor;
    ColorComponents marginColor;
    // How many rules are left out at the top.
    quint32 skipCount = 0;

    static RuledPaper createForPage(RuledPaperType type, const Rectangle2D& bounds);

    // The rules, and the margin line if there is one.
    std::vector<IVectorElement2D> draw() const override;
};

class GraphPaper : public IVectorGraphic {
public:
    double spacing = 0;
    UFloat thickness;
    ColorComponents color;

    static GraphPaper createForPage(const Rectangle2D& bounds, Length spacing);

    std::vector<IVectorElement2D> draw() const override;
};

// Squares with a heavier line every few of them.
class QuadrillePaper : public IVectorGraphic {
public:
    double spacing = 0;
    // How many squares lie between two heavy lines.
    quint32 majorCount = 0;
    UFloat thicknessMinor;
    UFloat thicknessMajor;
    ColorComponents color;

    static QuadrillePaper createForPage(const Rectangle2D& bounds, Length spacing);

    // The fine grid, then the heavy one.
    std::vector<IVectorElement2D> draw() const override;
};

// Triangles: vertical lines, and two families of slanted ones that cross on them.
class IsometricGridPaper : public IVectorGraphic {
public:
    // Between the vertical lines.
    double spacing = 0;
    UFloat thickness;
    ColorComponents color;
    // From the horizontal to the slanted lines: from 0, which draws none, up to a quarter turn.
    Angle angle = 0.5235987755982988;

    static IsometricGridPaper createForPage(const Rectangle2D& bounds, Length spacing);

    std::vector<IVectorElement2D> draw() const override;

private:
    void addSlantedLines(PathGeometry2D& geometry) const;
};
