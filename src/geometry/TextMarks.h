#pragma once

#include <geometry/IVectorGraphic.h>

// A mark over text, which follows the quads of its lines.
class ITextBasedGraphic : public IVectorGraphic {
public:
    std::vector<TextQuad2D> regions;
    ColorComponents color;

    virtual Rectangle2D computeBounds(std::span<const TextQuad2D> regions) const;
    void updateBounds() { bounds = computeBounds(regions); }
};

class TextHighlight : public ITextBasedGraphic {
public:
    BlendMode2D blendMode = BlendMode2D::Normal;

    std::vector<IVectorElement2D> draw() const override;
};

// What shows while text is being selected.
class TextSelection : public TextHighlight {
public:
    // Lightens the text as well, or the selection would not show on a dark page.
    bool enableDarkBackgroundSupport = true;

    TextSelection() { blendMode = BlendMode2D::Multiply; }

    std::vector<IVectorElement2D> draw() const override;
};

class TextUnderline : public ITextBasedGraphic {
public:
    UFloat thickness;

    Rectangle2D computeBounds(std::span<const TextQuad2D> regions) const override;
    std::vector<IVectorElement2D> draw() const override;
};

class TextStrikeout : public ITextBasedGraphic {
public:
    UFloat thickness;

    std::vector<IVectorElement2D> draw() const override;
};

// A wavy underline.
class TextSquiggles : public ITextBasedGraphic {
public:
    UFloat thickness = 1;
    // The drag that selected the text: the waves start where it came from.
    Line2D selectionLine{0, 0, 1, 0};
    double amplitude = 0.5;
    double period = 3.5;
    // How far the curves lean out at each peak, as a part of the way to the next.
    double roundness = 0.5;
    // Stretches the waves so that each line holds a whole or half number of them.
    bool autoFit = true;
    // Starts the waves on the other side of the line.
    bool flip = false;

    Rectangle2D computeBounds(std::span<const TextQuad2D> regions) const override;
    std::vector<IVectorElement2D> draw() const override;

private:
    Path2D createWaves(std::span<const TextQuad2D> regions) const;
    PathFigure2D createWave(const Line2D& line) const;
};
