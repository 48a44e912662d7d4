import QtQuick

// In a text on a page, whose units are the page's: also where these are smaller than pixels, it is to be seen.
Rectangle {
    width: 1.5
    antialiasing: true
}
