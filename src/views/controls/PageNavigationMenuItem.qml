import QtQuick

// One entry of a PageNavigationMenu, and the page that it leads to.
QtObject {
    property string icon
    property string title
    default property Component menuContent
}
