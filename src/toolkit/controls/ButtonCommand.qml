import QtQuick
import Quillmark.Toolkit

// Part of every button. Runs the command when the control calls `execute`, clicks the button when Enter is pressed, and
// disables the button while the command cannot run, even if a view sets `enabled`.
CommandRunner {
    id: runner

    // The control itself must bind `enabled` as well, so that Qt restores that binding when this one becomes inactive.
    // Otherwise Qt would restore the previous value of `enabled`, which may be false only because a parent was disabled.
    readonly property Binding _lock: Binding {
        target: runner.button
        property: "enabled"
        when: !runner.canExecute
        value: false
    }
}
