#pragma once

#include <framework/Guard.h>
#include <framework/QmlValue.h>

#include <functional>

// Kind of command, for choosing an icon and a label.
namespace CommandTypes {
Q_NAMESPACE
QML_NAMED_ELEMENT(CommandType)
enum class CommandType {
    None,
    Accept,
    Add,
    Attach,
    Backward,
    CallEnd,
    CallStart,
    Cancel,
    Clear,
    Combine,
    Continue,
    Copy,
    Delete,
    Disconnect,
    Download,
    Edit,
    Favorite,
    Feedback,
    Filter,
    Flag,
    Forward,
    Home,
    Help,
    Info,
    Integrate,
    Link,
    More,
    Paste,
    Pay,
    Permissions,
    Pin,
    Redo,
    Refresh,
    Remove,
    Repair,
    Reshare,
    Save,
    Search,
    SelectAll,
    SelectNone,
    Settings,
    Subscribe,
    Sync,
    Tag,
    Undo,
    Unfavorite,
    Unpin,
    Unsubscribe,
    Upload,
    VoteDown,
    VoteUp,
    Zoom,
    ZoomIn,
    ZoomOut,
};
Q_ENUM_NS(CommandType)
} // namespace CommandTypes
using CommandTypes::CommandType;

// Action for buttons and menu items. QML calls canExecute(parameter) and execute(parameter). Exceptions in them are
// reported, and do not reach QML. QML calls canExecute again only when `isEnabled` changes.
class ICommand : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Command)
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(bool isEnabled READ isEnabled WRITE setIsEnabled NOTIFY canExecuteChanged)

public:
    bool isEnabled() const { return _isEnabled; }
    void setIsEnabled(bool isEnabled) { setProperty(_isEnabled, isEnabled, {"isEnabled"}); }

    Q_INVOKABLE bool canExecute(const QVariant& parameter = {}) const noexcept;
    Q_INVOKABLE void execute(const QVariant& parameter = {}) noexcept;

    Q_SIGNAL void canExecuteChanged();

protected:
    virtual bool canExecuteVariant(const QVariant& parameter) const = 0;
    virtual void executeVariant(const QVariant& parameter) = 0;

private:
    bool _isEnabled = true;
};

// Command with a typed parameter. Values from QML are converted: the text "3" to the number 3, and null to the default
// value of the type. If the command is called from C++, exceptions reach the caller.
template <class TParam> class DelegateCommandBase : public ICommand {
public:
    virtual bool canExecute(const TParam& /*parameter*/) const { return true; }

    // Does nothing if the command is disabled, or if `canExecute` returns false.
    void execute(const TParam& parameter)
    {
        if (isEnabled() && canExecute(parameter))
            onExecute(parameter);
    }

protected:
    virtual void onExecute(const TParam& parameter) = 0;

private:
    bool canExecuteVariant(const QVariant& parameter) const final
    {
        return isEnabled() && canExecute(qml::fromVariant<TParam>(parameter));
    }
    void executeVariant(const QVariant& parameter) final { execute(qml::fromVariant<TParam>(parameter)); }
};

// `DelegateCommand<>` calls a function, `DelegateCommand<int>` a function with an int parameter. The command does not
// wait for a task that the function starts. It stays enabled, and can run again meanwhile.
template <class TParam = void> class DelegateCommand : public DelegateCommandBase<TParam> {
public:
    using Action = std::function<void(const TParam&)>;
    using Test = std::function<bool(const TParam&)>;

    explicit DelegateCommand(Action executedAction, Test canExecuteFunction = nullptr)
        : _executedAction(std::move(executedAction)), _canExecuteFunction(std::move(canExecuteFunction))
    {
        Guard::isNotNull(_executedAction, "executedAction");
    }

    using DelegateCommandBase<TParam>::canExecute;
    bool canExecute(const TParam& parameter) const override
    {
        return !_canExecuteFunction || _canExecuteFunction(parameter);
    }

private:
    void onExecute(const TParam& parameter) override
    {
        // Copied, because the action may destroy this command, for example by closing its dialog.
        const auto action = _executedAction;
        action(parameter);
    }

    Action _executedAction;
    Test _canExecuteFunction;
};

template <> class DelegateCommand<void> : public DelegateCommandBase<QVariant> {
public:
    explicit DelegateCommand(std::function<void()> executedAction, bool isEnabled = true);

    void execute() { DelegateCommandBase::execute(QVariant()); }

private:
    void onExecute(const QVariant& /*parameter*/) override;

    std::function<void()> _executedAction;
};

// Declares a command of a view model that is also available in QML: COMMAND(commandUndo, [this] { undo(); }). With a
// parameter: COMMAND_WITH(int, commandGoToPage, [this](int page) { goTo(page); }).
// clang-format off
#define COMMAND(name, ...) COMMAND_WITH(void, name, __VA_ARGS__)
#define COMMAND_WITH(Parameter, name, ...)                                                                             \
    Q_PROPERTY(ICommand* name READ name##InQml CONSTANT)                                                               \
public:                                                                                                                \
    DelegateCommand<Parameter> name{__VA_ARGS__};                                                                      \
private:                                                                                                               \
    ICommand* name##InQml() { return &name; }
// clang-format on
