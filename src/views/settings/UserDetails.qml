import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Who the user is. It can be typed into while the view model's form is open, unless the place forbids it.
Column {
    id: form

    required property AccountViewModel viewModel
    property bool canEdit: true
    property alias title: heading.text
    readonly property bool isOpen: canEdit && viewModel.isAuthorFormEditable

    spacing: Theme.inset

    component Line: Field { x: Theme.inset; width: parent.width - 2 * x }

    SettingHeading { id: heading; topPadding: 0 }
    Line { label: qsTr("First name"); TextBox { objectName: "firstName"; width: parent.width; enabled: form.isOpen; value: form.viewModel.firstName; onTextEdited: form.viewModel.firstName = text } }
    Line { label: qsTr("Last name"); TextBox { width: parent.width; enabled: form.isOpen; value: form.viewModel.lastName; onTextEdited: form.viewModel.lastName = text } }
    Line { label: qsTr("E-mail address"); TextBox { width: parent.width; enabled: form.isOpen; value: form.viewModel.email; onTextEdited: form.viewModel.email = text } }
    Line { label: qsTr("Company"); TextBox { objectName: "company"; width: parent.width; enabled: form.isOpen; value: form.viewModel.company; onTextEdited: form.viewModel.company = text } }
    Line { label: qsTr("Industry"); Choice { width: parent.width; enabled: form.isOpen; model: form.viewModel.industries; value: form.viewModel.industry; onEdited: text => form.viewModel.industry = text } }
    Toggle { width: parent.width; enabled: form.isOpen; text: qsTr("Write to me about news"); checked: form.viewModel.requestUpdates; onEdited: value => form.viewModel.requestUpdates = value }
}
