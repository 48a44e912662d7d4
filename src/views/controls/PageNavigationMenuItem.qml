import QtQuick

// Item of a PageNavigationMenu, and the controls that it opens.
QtObject {
    property string icon
    property string title
    default property Component menuContent
}
