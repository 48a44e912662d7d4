#pragma once

#include <QComboBox>

// Tells screen readers what stands in the lines and numbers of Qt's own dialogs, for files and for printing. By itself,
// Qt 6.4 never stops looking for the word or the sentence at the end of one.
void tellOfDialogs();

// Says what is chosen in the boxes of a dialog. Qt tells of it, too, but Orca understands that only since Qt 6.8. It
// belongs to no dialog: Orca would say the name of that each time.
class ChoiceReader : public QWidget {
public:
    ChoiceReader();

    void follow(QComboBox& box);
};
