#pragma once

// Corrects what Qt 6.4 reports to screen readers, such as the disabled state of controls and the name of password
// fields. Texts in a control are reported as its name and description, not as items of their own. Actions of screen
// readers and voice control work like clicks.
//
// Call this after the QML engine has loaded Qt Quick, because the accessibility factory that was installed last is used
// first.
void installAccessibility();
