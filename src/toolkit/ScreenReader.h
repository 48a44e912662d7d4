#pragma once

// Tells screen readers what Qt 6.4 keeps from them: that a control is off, and what a password box is for. What is
// written in a control is its name and its description, not a text of its own. And does what they, or those who speak
// to the computer, ask of a control. Call it once the markup engine knows Qt Quick: whoever offers last is asked first.
void tellScreenReaders();
