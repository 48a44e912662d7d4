#pragma once

#include <QColor>
#include <QObject>
#include <QtQml/qqmlregistration.h>

class IAppContext;

// Colors of the radial menu's outer ring and inner disc, and of the small button that remains when the menu is closed
// (collapsed). They do not depend on the desktop's color scheme, because the menu lies on the page.
class RadialMenuTheme {
    Q_GADGET
    QML_VALUE_TYPE(radialMenuTheme)
    Q_PROPERTY(QColor outerBackground MEMBER outerBackground)
    Q_PROPERTY(QColor outerForeground MEMBER outerForeground)
    Q_PROPERTY(QColor outerHover MEMBER outerHover)
    Q_PROPERTY(QColor outerDivider MEMBER outerDivider)
    Q_PROPERTY(QColor outerBorder MEMBER outerBorder)
    Q_PROPERTY(QColor innerBackground MEMBER innerBackground)
    Q_PROPERTY(QColor innerLogo MEMBER innerLogo)
    Q_PROPERTY(QColor iconForeground MEMBER iconForeground)
    Q_PROPERTY(QColor collapsedBackground MEMBER collapsedBackground)
    Q_PROPERTY(QColor collapsedForeground MEMBER collapsedForeground)
    Q_PROPERTY(QColor collapsedBorder MEMBER collapsedBorder)

public:
    QColor outerBackground;
    QColor outerForeground;
    QColor outerHover;
    QColor outerDivider;
    QColor outerBorder;
    QColor innerBackground;
    QColor innerLogo;
    QColor iconForeground;
    QColor collapsedBackground;
    QColor collapsedForeground;
    QColor collapsedBorder;

    bool operator==(const RadialMenuTheme&) const = default;
};

namespace ThemeController {

const RadialMenuTheme& original();
const RadialMenuTheme& beta();
// Returns different colors in beta versions of the program, so that users can tell these from a release.
const RadialMenuTheme& current(const IAppContext& context);

} // namespace ThemeController
