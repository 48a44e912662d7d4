import QtQuick
import Quillmark.Views

NewsSlide {
    title: "Every tool around your pen"
    text: "Tap the round button for all your tools. Colors and sizes are on the outer ring."

    TourRadialMenu { anchors.centerIn: parent; enabled: true; unit: 0.7 }
}
