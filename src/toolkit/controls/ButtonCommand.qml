import QtQuick
import Quillmark.Toolkit

// Part of every button. Runs the command when the control calls `execute`, clicks the button when Enter is pressed, and
// disables the button while the command cannot run, even if a view sets `enabled`.
CommandRunner {
    id: runner

    // The control must also bind its `enabled`. When this Binding becomes inactive, Qt restores the previous binding.
    // If there was only a value, Qt would restore what `enabled` returned before, which is false if a parent was
    // disabled.
    readonly property Binding _lock: Binding {
        target: runner.button
        property: "enabled"
        when: !runner.canExecute
        value: false
    }
}
