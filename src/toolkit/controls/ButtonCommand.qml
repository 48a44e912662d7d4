import QtQuick
import Quillmark.Toolkit

// Stands in every button: it runs the command when the control says so, presses the button on Enter, and keeps it off while
// the command cannot run, also where a view sets `enabled` by itself.
CommandRunner {
    id: runner

    // The control binds its `enabled`, too: of a plain value Qt would give back what the item was just then, which is off when
    // all around it was.
    readonly property Binding _lock: Binding {
        target: runner.button
        property: "enabled"
        when: !runner.canExecute
        value: false
    }
}
