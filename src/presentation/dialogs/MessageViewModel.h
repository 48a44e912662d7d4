#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>
#include <services/IDialogService.h>

// A question to the user, or a message with a single button. Enter chooses `enterAnswer`, Escape the last answer.
class MessageViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, Message)
    Q_PROPERTY(QString title MEMBER title CONSTANT)
    Q_PROPERTY(QString message MEMBER message CONSTANT)
    Q_PROPERTY(QStringList answers MEMBER answers CONSTANT)
    Q_PROPERTY(int enterAnswer MEMBER enterAnswer CONSTANT)
    Q_PROPERTY(int dangerousAnswer MEMBER dangerousAnswer CONSTANT)
    COMMAND_WITH(int, commandAnswer, [this](int index) { answer(index); })

public:
    MessageViewModel(QString title, QString message, QStringList answers, Enter enter)
        : title(std::move(title)), message(std::move(message)), answers(std::move(answers)),
          enterAnswer(enter == Enter::Rejects ? 1 : 0), dangerousAnswer(enter == Enter::Accepts ? -1 : 1 - enterAnswer)
    {
    }

    int chosen() const { return _chosen; }

    const QString title;
    const QString message;
    const QStringList answers;
    const int enterAnswer;
    const int dangerousAnswer; // the one that may cause a loss of data, or -1

private:
    void answer(int index)
    {
        _chosen = index;
        submit();
    }
    void cancel() override { submit(); }

    int _chosen = static_cast<int>(answers.size()) - 1;
};
