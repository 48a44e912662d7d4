import QtQuick

// Item of a PageNavigationMenu, with the page that it opens.
QtObject {
    property string icon
    property string title
    default property Component menuContent
}
