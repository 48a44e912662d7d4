pragma Singleton

import QtQuick

// Where lists were left, by their key.
QtObject {
    property var places: new Map()
}
