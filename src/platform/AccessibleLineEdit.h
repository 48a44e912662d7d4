#pragma once

// Makes the text fields of Qt's own file dialog accessible to screen readers. The implementation of Qt 6.4 enters an
// infinite loop when it looks for the word or the sentence at the end of a line.
void installAccessibleLineEdit();
