pragma Singleton

import QtQuick

// The last scroll positions of lists, by their key.
QtObject {
    property var places: new Map()
}
