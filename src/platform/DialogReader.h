#pragma once

// Tells screen readers what stands in the lines of Qt's own dialog for files. By itself, Qt 6.4 never stops looking for
// the word or the sentence at the end of one.
void tellOfDialogs();
