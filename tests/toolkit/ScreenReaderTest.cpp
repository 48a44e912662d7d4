#include "MarkupDesk.h"

#include <toolkit/ScreenReader.h>

#include <QAccessible>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>
#include <QtGui/private/qguiapplication_p.h>

namespace {

// What a screen reader finds in there, one line each, such as "Button Print (3 pages) off".
QStringList told(const QAccessibleInterface& item)
{
    QStringList lines;
    for (int i = 0; i < item.childCount(); ++i) {
        auto* const child = item.child(i);
        EXPECT_EQ(item.indexOfChild(child), i);
        QString line = QVariant::fromValue(child->role()).toString() + ' ' + child->text(QAccessible::Name);
        if (const QString description = child->text(QAccessible::Description); !description.isEmpty())
            line += " (" + description + ')';
        if (const QString value = child->text(QAccessible::Value); !value.isEmpty())
            line += " = " + value;
        if (child->state().disabled)
            line += " off";
        lines << line << told(*child);
    }
    return lines;
}

} // namespace

using ScreenReaderTest = MarkupDesk;

TEST_F(ScreenReaderTest, hearsEachWordOnceAndNoPassword)
{
    tellScreenReaders();
    auto& desktop = *QGuiApplicationPrivate::platformIntegration()->accessibility();
    desktop.setActive(true); // the controls tell nothing before
    show(R"(Column {
        Label { text: "Two pages" }
        ListItem {
            text: "Page <b>1</b>"
            styled: true
            detail: "Anna"
            Accessible.name: "Page 1"
            Label { text: "3"; Accessible.name: "3 notes" }
            IconButton { text: "Delete" }
        }
        PushButton { text: "Print"; enabled: false }
        Choice { model: ["Ink", "Text"]; Accessible.name: "Kind" }
        PasswordBox { text: "abc" }
        IconButton { text: "Protractor"; checked: true }
    })");
    EXPECT_EQ(told(*QAccessible::queryAccessibleInterface(&desk.window)),
        (QStringList{"StaticText Two pages", "ListItem Page 1 (Anna, 3 notes)", "Button Delete", "Button Print off",
            "ComboBox Kind (Ink)", "EditableText Password = •••", "CheckBox Show what I type",
            "Button Protractor (on)"}));
    desktop.setActive(false);
}
