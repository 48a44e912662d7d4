import Quillmark.Presentation
import Quillmark.Toolkit

// One of several names, behind a list that opens.
Choice {
    id: choice

    required property Selection selection

    model: selection.names
    icons: selection.icons
    value: selection.name
    onActivated: index => choice.selection.index = index
}
