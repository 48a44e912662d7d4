import QtQuick
import QtQuick.Templates as T
import Quillmark.Toolkit

// A date field with a calendar. Shows `value`. Emits `edited` when the user selects a date, but does not change `value`
// itself.
T.Button {
    id: control

    property date value
    property date earliest: new Date(1900, 0, 1)
    property date shownMonth: value

    signal edited(date value)

    implicitWidth: 160
    implicitHeight: Theme.control
    leftPadding: Theme.inset
    rightPadding: Theme.inset
    text: value.toLocaleDateString(Qt.locale(), Locale.ShortFormat)
    opacity: DisabledLook.opacity
    onClicked: calendar.visible ? calendar.close() : calendar.open()

    // qmllint disable unqualified
    component MonthButton: IconButton {
        required property int months
        readonly property date target: new Date(control.shownMonth.getFullYear(), control.shownMonth.getMonth() + months, 1)
        icon.name: months < 0 ? "ArrowLeft" : "ArrowRight"
        iconSize: Theme.iconSmall
        enabled: new Date(target.getFullYear(), target.getMonth() + 1, 1) > control.earliest
        onClicked: control.shownMonth = target
    }
    component Heading: Label {
        height: Theme.control
        horizontalAlignment: Text.AlignHCenter
        font.weight: Font.DemiBold
    }
    // qmllint enable unqualified

    contentItem: Label { text: control.text }

    background: Rectangle {
        radius: Theme.radius
        color: Theme.field
        border { width: calendar.visible || control.visualFocus ? 2 : 1; color: border.width > 1 ? Theme.accent : Theme.outline }
    }

    Flyout {
        id: calendar
        objectName: "calendar"
        onAboutToShow: {
            const below = control.height + Theme.tight
            const end = control.mapToItem(null, 0, below).y + implicitHeight + margins
            y = end > control.Window.height ? -implicitHeight - Theme.tight : below
            control.shownMonth = control.value > control.earliest ? control.value : new Date()
        }

        Column {
            Row {
                MonthButton { objectName: "monthBack"; months: -1; text: "Previous month" }
                Heading {
                    width: month.width - 4 * Theme.control - year.width
                    text: Qt.locale().standaloneMonthName(control.shownMonth.getMonth())
                }
                MonthButton { objectName: "monthOn"; months: 1; text: "Next month" }
                MonthButton { months: -12; text: "Previous year" }
                Heading { id: year; width: Theme.control; text: control.shownMonth.getFullYear() }
                MonthButton { months: 12; text: "Next year" }
            }
            T.AbstractDayOfWeekRow {
                id: days
                implicitWidth: month.width
                implicitHeight: Theme.wide
                contentItem: Row {
                    Repeater { model: days.source; delegate: days.delegate }
                }
                delegate: Label {
                    required property string shortName
                    width: Theme.control
                    height: Theme.wide
                    text: shortName
                    muted: true
                    font.pixelSize: Theme.caption
                    horizontalAlignment: Text.AlignHCenter
                }
            }
            T.AbstractMonthGrid {
                id: month
                objectName: "month"

                function moveFocus(from: var, days: int) {
                    let cell = from
                    for (let i = 0; i < Math.abs(days); ++i)
                        cell = cell.nextItemInFocusChain(days > 0)
                    cell.forceActiveFocus(Qt.TabFocusReason)
                }

                implicitWidth: 7 * Theme.control
                implicitHeight: 6 * Theme.control
                month: control.shownMonth.getMonth()
                year: control.shownMonth.getFullYear()

                contentItem: Grid {
                    columns: 7
                    Repeater { model: month.source; delegate: month.delegate }
                }
                // qmllint disable unqualified
                delegate: T.AbstractButton {
                    id: cell
                    required property var model
                    // Noon, because midnight does not exist if daylight saving time begins at midnight.
                    readonly property date date: new Date(model.year, model.month, model.day, 12)
                    readonly property bool isChosen: date.toDateString() === control.value.toDateString()
                    implicitWidth: Theme.control
                    implicitHeight: Theme.control
                    text: model.day
                    enabled: model.month === month.month && date >= control.earliest
                    opacity: DisabledLook.opacity
                    onClicked: {
                        control.edited(date)
                        calendar.close()
                    }
                    Keys.onLeftPressed: month.moveFocus(cell, -1)
                    Keys.onRightPressed: month.moveFocus(cell, 1)
                    Keys.onUpPressed: month.moveFocus(cell, -7)
                    Keys.onDownPressed: month.moveFocus(cell, 7)
                    ButtonCommand { }

                    contentItem: Label {
                        text: cell.text
                        horizontalAlignment: Text.AlignHCenter
                        color: cell.isChosen ? Theme.accentInk : Theme.text
                    }
                    background: Rectangle {
                        radius: Theme.radius
                        color: cell.isChosen ? Theme.accent : cell.down ? Theme.pressed : cell.hovered ? Theme.hover : "transparent"
                        FocusRing { visible: cell.visualFocus }
                    }
                }
                // qmllint enable unqualified
            }
        }
    }
}
