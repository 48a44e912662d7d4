#pragma once

#include <context/settings/SettingsBase.h>

// The texts of the values that the user can select for a setting. `text` is empty if the current value is not one of
// them.
class SettingOptions : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a settings page.")
    Q_PROPERTY(QStringList texts READ texts CONSTANT)
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)

public:
    template <class T> using Texts = std::vector<std::pair<T, QString>>;

    template <class T>
    SettingOptions(ObservableSetting<T>& setting, Texts<T> options)
        : _write([&setting, options](qsizetype index) { setting.set(options[std::size_t(index)].first); })
    {
        const auto read = [this, options](const T& value) {
            const auto found = std::ranges::find(options, value, &Texts<T>::value_type::first);
            setProperty(_text, found == options.end() ? QString() : found->second, {"text"});
        };
        for (const auto& option : options)
            _texts << option.second;
        read(setting.value());
        _changed = setting.changed.subscribe([read](const T&, const T& now) { read(now); });
    }

    const QStringList& texts() const { return _texts; }
    const QString& text() const { return _text; }
    void setText(const QString& text)
    {
        if (const auto index = _texts.indexOf(text); index >= 0)
            _write(index);
    }

    Q_SIGNAL void textChanged();

private:
    const std::function<void(qsizetype)> _write;
    QStringList _texts;
    QString _text;
    Subscription _changed;
};

// Returns values of an enumeration with their translated texts.
template <class T, class Translation>
SettingOptions::Texts<T> textsOf(const Translation& translation, std::initializer_list<T> values)
{
    SettingOptions::Texts<T> texts;
    for (const T value : values)
        texts.emplace_back(value, translation.get(value));
    return texts;
}
