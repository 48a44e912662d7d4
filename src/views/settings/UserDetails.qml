import QtQuick
import Quillmark.Presentation
import Quillmark.Toolkit
import Quillmark.Views

// Form for the user's name and contact details. Editable if the view model allows it and `canEdit` is true.
Column {
    id: form

    required property AccountViewModel viewModel
    property bool canEdit: true
    property alias title: heading.text
    readonly property bool isOpen: canEdit && viewModel.isAuthorFormEditable

    spacing: Theme.margin

    component Line: Row { x: Theme.inset; width: parent.width - 2 * x; spacing: Theme.inset }
    component Half: Field { width: (parent.width - Theme.inset) / 2 }
    component Entry: TextBox { width: parent?.width ?? 0; enabled: form.isOpen } // qmllint disable unqualified

    SettingHeading { id: heading; visible: text !== ""; topPadding: 0; bottomPadding: 0 }
    Line {
        Half {
            label: "First name"
            Entry {
                objectName: "firstName"
                focus: true
                value: form.viewModel.firstName
                onTextEdited: form.viewModel.firstName = text
                onEnabledChanged: if (enabled) forceActiveFocus()
            }
        }
        Half { label: "Last name"; Entry { value: form.viewModel.lastName; onTextEdited: form.viewModel.lastName = text } }
    }
    Line {
        visible: form.viewModel.isSentToCampaign // only the mailing list needs the address
        Field {
            width: parent.width
            label: "Email address"
            error: form.viewModel.isEmailWrong && !email.activeFocus ? "Enter a valid email address." : ""
            Entry { id: email; value: form.viewModel.email; onTextEdited: form.viewModel.email = text }
        }
    }
    Line {
        visible: form.viewModel.isSentToCampaign
        Half {
            label: "Company"
            Entry { objectName: "company"; value: form.viewModel.company; onTextEdited: form.viewModel.company = text }
        }
        Half {
            label: "Industry"
            Choice {
                width: parent.width
                enabled: form.isOpen
                model: form.viewModel.industries
                value: form.viewModel.industry
                onEdited: text => form.viewModel.industry = text
            }
        }
    }
    Toggle {
        width: parent.width
        visible: form.viewModel.isSentToCampaign
        enabled: form.isOpen
        text: "Send me news by email"
        checked: form.viewModel.requestUpdates
        onEdited: value => form.viewModel.requestUpdates = value
    }
    SettingNote {
        width: parent.width
        visible: form.viewModel.isSentToCampaign
        text: "If you enter an email address, these details are sent to the news service, even if you don't want any news."
    }
}
