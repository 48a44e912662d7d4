#pragma once

#include <geometry/IVectorGraphic.h>

// Base class of text markup, which has a quad for each line of the text.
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

class TextSelection : public TextHighlight {
public:
    // Also lightens the area, because the selection would otherwise be invisible on a dark page.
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
    // The drag that selected the text. The waves start on the side where the drag started.
    Line2D selectionLine{0, 0, 1, 0};
    double amplitude = 0.5;
    double period = 3.5;
    // Length of the Bézier handles at each peak, relative to the distance between the peaks.
    double roundness = 0.5;
    // Adjusts the period so that each line has a whole or half number of waves.
    bool autoFit = true;
    // Mirrors the waves at the baseline.
    bool flip = false;

    Rectangle2D computeBounds(std::span<const TextQuad2D> regions) const override;
    std::vector<IVectorElement2D> draw() const override;

private:
    Path2D createWaves(std::span<const TextQuad2D> regions) const;
    PathFigure2D createWave(const Line2D& line) const;
};
