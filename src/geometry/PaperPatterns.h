#pragma once

#include <geometry/IVectorGraphic.h>

// Line patterns of notebook pages. Lines are generated from the lower edge up. `createForPage` adds a matrix that flips
// them vertically, so that they start at the top of the page.

enum class RuledPaperType : qint32 { College = 0, Narrow = 1, Legal = 2, Gregg = 3, Pitman = 4 };

class RuledPaper : public IVectorGraphic {
public:
    double spacing = 0;
    // Distance from the left edge to the margin line; 0 means no margin line.
    double margin = 0;
    UFloat thickness;
    ColorComponents ruleColor;
    ColorComponents marginColor;
    // Number of rules that are omitted at the top.
    quint32 skipCount = 0;

    static RuledPaper createForPage(RuledPaperType type, const Rectangle2D& bounds);

    // Returns the rules, and the margin line if there is one.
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

// A grid of squares, with a thick line after every `majorCount` squares.
class QuadrillePaper : public IVectorGraphic {
public:
    double spacing = 0;
    quint32 majorCount = 0;
    UFloat thicknessMinor;
    UFloat thicknessMajor;
    ColorComponents color;

    static QuadrillePaper createForPage(const Rectangle2D& bounds, Length spacing);

    // Returns the grid of thin lines, then the grid of thick ones.
    std::vector<IVectorElement2D> draw() const override;
};

// A grid of triangles: vertical lines, and two sets of slanted lines that cross on them.
class IsometricGridPaper : public IVectorGraphic {
public:
    // Distance between the vertical lines.
    double spacing = 0;
    UFloat thickness;
    ColorComponents color;
    // Angle between the slanted lines and the horizontal, up to 90°. With 0, there are no slanted lines.
    Angle angle = 0.5235987755982988;

    static IsometricGridPaper createForPage(const Rectangle2D& bounds, Length spacing);

    std::vector<IVectorElement2D> draw() const override;

private:
    void addSlantedLines(PathGeometry2D& geometry) const;
};
