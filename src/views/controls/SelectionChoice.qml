import Quillmark.Presentation
import Quillmark.Toolkit

// Combo box to choose one of several names.
Choice {
    id: choice

    required property Selection selection

    model: selection.names
    icons: selection.icons
    value: selection.name
    onActivated: index => choice.selection.index = index
}
