import QtQuick

// Text caret in page units. Antialiasing keeps it visible when it is thinner than a pixel.
Rectangle {
    width: 1.5
    antialiasing: true
}
