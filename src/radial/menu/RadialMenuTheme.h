#pragma once

#include <QColor>
#include <QObject>
#include <QtQml/qqmlregistration.h>

class IAppContext;

// The colours of the radial menu. It is a thing that lies on the page, and looks the same whatever the desktop does.
class RadialMenuTheme {
    Q_GADGET
    QML_VALUE_TYPE(radialMenuTheme)
    // The ring
    Q_PROPERTY(QColor outerBackground MEMBER outerBackground)
    Q_PROPERTY(QColor outerForeground MEMBER outerForeground)
    Q_PROPERTY(QColor outerHover MEMBER outerHover)
    Q_PROPERTY(QColor outerDivider MEMBER outerDivider)
    Q_PROPERTY(QColor outerBorder MEMBER outerBorder)
    // The disc in it
    Q_PROPERTY(QColor innerBackground MEMBER innerBackground)
    Q_PROPERTY(QColor innerLogo MEMBER innerLogo)
    Q_PROPERTY(QColor iconForeground MEMBER iconForeground)
    // The button that is left of a closed menu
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
// Versions that are still being tried look different, so that nobody takes them for the real one.
const RadialMenuTheme& current(const IAppContext& context);

} // namespace ThemeController
