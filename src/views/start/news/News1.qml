import QtQuick
import Quillmark.Views

NewsSlide {
    title: "Every tool around your pen"
    text: "The round menu opens where you write. Colours and widths are one ring further out."

    TourRadialMenu { anchors.centerIn: parent; enabled: true; unit: 0.7 }
}
