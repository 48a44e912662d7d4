import QtQuick
import Quillmark.Views

NewsSlide {
    title: "Every tool around your pen"
    text: "Tap the round button for all your tools. Colors and sizes are one ring further out."

    TourRadialMenu { anchors.centerIn: parent; enabled: true; unit: 0.7 }
}
