#pragma once

// Tells screen readers what stands in the lines and numbers of Qt's own dialogs, for files and for printing. By itself,
// Qt 6.4 never stops looking for the word or the sentence at the end of one.
void tellOfDialogs();
