import QtQuick
import Quillmark.Toolkit

// An entry of the main menu: checked while its panel is open.
CanvasVisualBase {
    Accessible.checkable: true
    Accessible.checked: checked
}
