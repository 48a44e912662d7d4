import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

Column {
    id: page

    required property DiscoverPinfolioViewModel viewModel

    spacing: Theme.inset

    IconPresenter { x: Theme.inset; name: page.viewModel.iconName; size: 64; color: Theme.accent }
    SettingHeading { text: "Pinfolio"; topPadding: 0 }
    SettingNote {
        width: parent.width
        text: "From the makers of Quillmark: a place for notes, pictures and documents that belong together."
    }
    PushButton { x: Theme.inset; visible: enabled; text: "Learn more"; command: page.viewModel.commandOpen }
}
