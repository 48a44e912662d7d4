#include <framework/AsyncLock.h>
#include <framework/Guard.h>
#include <framework/ModalService.h>
#include <platform/DialogService.h>

#include <QGuiApplication>
#include <QMessageBox>
#include <QPushButton>
#include <QTextDocument>
#include <QWindow>

namespace {

// Escapes ampersands, which Qt would use as mnemonics. Some labels are already escaped, others are not.
QString buttonText(QString label)
{
    return label.replace(QStringLiteral("&&"), QStringLiteral("&")).replace(u'&', QStringLiteral("&&"));
}

} // namespace

QWindow* windowForDialog()
{
    if (auto* const active = QGuiApplication::focusWindow())
        return active;
    const auto windows = QGuiApplication::topLevelWindows();
    const auto isMainWindow = [](const QWindow* window) { return window->isVisible() && window->type() == Qt::Window; };
    const auto mainWindow = std::ranges::find_if(windows, isMainWindow);
    return mainWindow == windows.end() ? nullptr : *mainWindow;
}

Task<int> DialogService::ask(QString title, QString message, std::vector<QString> labels, Enter enter)
{
    static AsyncLock dialogLock;
    const auto lock = co_await dialogLock.lock();
    co_await toUi();
    co_return co_await show(std::move(title), std::move(message), std::move(labels), enter);
}

Task<int> DialogService::show(QString title, QString message, std::vector<QString> labels, Enter enter)
{
    QMessageBox box;
    box.setTextFormat(Qt::RichText);
    box.setText(QStringLiteral("<b>%1</b>").arg(title.toHtmlEscaped()));
    box.setInformativeText(Qt::convertFromPlainText(message, Qt::WhiteSpaceNormal));
    std::vector<QAbstractButton*> buttons;
    for (const auto& label : labels) {
        const auto role = buttons.empty()         ? QMessageBox::AcceptRole
            : buttons.size() + 1 == labels.size() ? QMessageBox::RejectRole
                                                  : QMessageBox::DestructiveRole;
        buttons.push_back(box.addButton(buttonText(label), role));
        buttons.back()->setMinimumSize(buttons.back()->sizeHint().expandedTo({88, 44})); // large enough for touch
    }
    box.setDefaultButton(static_cast<QPushButton*>(buttons.at(enter == Enter::Rejects ? 1 : 0)));
    box.setEscapeButton(buttons.back());

    const TaskSource<> closed;
    QObject::connect(&box, &QDialog::finished, &box, [closed] { closed.complete(); });
    box.winId(); // creates the native window that `windowHandle` returns
    box.windowHandle()->setTransientParent(windowForDialog());
    box.open();
    co_await closed.task();
    const auto chosen = std::ranges::find(buttons, box.clickedButton());
    co_return chosen == buttons.end() ? int(buttons.size()) - 1 : int(chosen - buttons.begin());
}

Task<> DialogService::send(QString title, QString message)
{
    return send(std::move(title), std::move(message), QStringLiteral("Close"));
}

Task<> DialogService::send(QString title, QString message, QString dismissLabel)
{
    co_await ask(std::move(title), std::move(message), std::vector(1, dismissLabel));
}

Task<std::shared_ptr<DialogOption>> DialogService::send(
    QString title, QString message, std::vector<std::shared_ptr<DialogOption>> options)
{
    Guard::isTrue(!options.empty(), QStringLiteral("There are no options to choose from."), "options");
    std::vector<QString> labels;
    for (const auto& option : options)
        labels.push_back(option->label());
    co_return options.at(co_await ask(std::move(title), std::move(message), std::move(labels)));
}

Task<bool> DialogService::confirm(QString title, QString message, QString acceptLabel, QString rejectLabel, Enter enter)
{
    std::vector labels{acceptLabel, rejectLabel};
    co_return co_await ask(std::move(title), std::move(message), std::move(labels), enter) == 0;
}

Task<std::optional<bool>> DialogService::confirm(
    QString title, QString message, QString acceptLabel, QString rejectLabel, QString cancelLabel, Enter enter)
{
    std::vector labels{acceptLabel, rejectLabel, cancelLabel};
    const int answer = co_await ask(std::move(title), std::move(message), std::move(labels), enter);
    co_return answer == 2 ? std::nullopt : std::optional(answer == 0);
}
