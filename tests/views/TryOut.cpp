#include "WorkspaceFixture.h"
#include <document/SearchQueries.h>
#include <QTextStream>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/ToolHandlerConverter.h>
#include <context/tools/ITools.h>
class TryOut : public WorkspaceViewTest { };
TEST_F(TryOut, script)
{
    QFile script(qEnvironmentVariable("TRY_SCRIPT"));
    if (!script.open(QIODevice::ReadOnly)) GTEST_SKIP();
    std::shared_ptr<ContextDoc> doc;
    const QString out = qEnvironmentVariable("TRY_OUT", "/tmp/select-out");
    QDir().mkpath(out);
    int pageNumber = 1;
    const auto at = [&](const QStringList& w, int i) {
        return place({w[i].toDouble(), w[i + 1].toDouble()}, pageNumber);
    };
    context().tools().selectTool(ToolType::Pan);
    for (QByteArray raw : script.readAll().split('\n')) {
        const QString line = QString::fromUtf8(raw).trimmed();
        if (line.isEmpty() || line.startsWith('#')) continue;
        const QStringList w = line.split(' ', Qt::SkipEmptyParts);
        const QString& c = w[0];
        qInfo("> %s", qPrintable(line));
        if (c == "size") resize(w[1].toInt(), w[2].toInt());
        else if (c == "open") {
            QFile f(w[1]); f.open(QIODevice::ReadOnly);
            doc = open(QFileInfo(w[1]).fileName(), f.readAll());
            waitUntil([&] { return viewer().getPage(pageNumber)->content()->isComplete(); });
            QTest::qWait(300);
        } else if (c == "page") { pageNumber = w[1].toInt(); workspace->changePage(pageNumber); QTest::qWait(700); }
        else if (c == "zoom") { workspace->commandSetZoom.execute(w[1].toInt()); QTest::qWait(300); }
        else if (c == "new") doc = open(w[1].toUInt());
        else if (c == "props") { auto& i = item(w[1].toLatin1().constData()); auto* k = i.property("command").value<ICommand*>(); qInfo("  visible %d enabled %d command %p can %d", i.isVisible(), i.isEnabled(), (void*)k, k ? k->canExecute() : -1); }
        else if (c == "find") qInfo("  %p", (void*)view().findChild<QQuickItem*>(w[1]));
        else if (c == "tool") context().tools().selectTool(ToolType(w[1].toInt()));
        else if (c == "tap") tap(at(w, 1));
        else if (c == "ctap") tap(at(w, 1), Qt::ControlModifier);
        else if (c == "dtap") doubleTap(at(w, 1));
        else if (c == "drag") drag(at(w, 1), at(w, 3));
        else if (c == "wdrag") drag(QPointF(w[1].toDouble(), w[2].toDouble()), QPointF(w[3].toDouble(), w[4].toDouble()));
        else if (c == "wtap") tap(QPointF(w[1].toDouble(), w[2].toDouble()));
        else if (c == "down") desk().mouseDown(at(w, 1));
        else if (c == "move") { desk().mouseMove(at(w, 1)); desk().frame(); }
        else if (c == "up") desk().mouseUp(at(w, 1));
        else if (c == "pentap") { desk().penDown(at(w, 1)); desk().penUp(at(w, 1)); QTest::qWait(600); }
        else if (c == "pendrag") { desk().penDown(at(w, 1)); for (int i = 1; i <= 5; ++i) desk().penMove(at(w, 1) + (at(w, 3) - at(w, 1)) * i / 5); desk().frame(); desk().penUp(at(w, 3)); }
        else if (c == "touchtap") { desk().fingerDown(1, at(w, 1).toPoint()); desk().fingerUp(1, at(w, 1).toPoint()); QTest::qWait(600); }
        else if (c == "touchdrag") { desk().fingerDown(1, at(w, 1).toPoint()); for (int i = 1; i <= 5; ++i) { desk().fingerMove(1, (at(w, 1) + (at(w, 3) - at(w, 1)) * i / 5).toPoint()); desk().frame(); } desk().fingerUp(1, at(w, 3).toPoint()); }
        else if (c == "press") press(w[1].toLatin1().constData());
        else if (c == "type") { for (QChar l : line.mid(5)) QTest::keyClick(view().window(), l.toLatin1()); }
        else if (c == "key") { const QKeySequence s(w[1]); QTest::keyClick(view().window(), Qt::Key(s[0].key()), s[0].keyboardModifiers()); }
        else if (c == "wait") QTest::qWait(w[1].toInt());
        else if (c == "undo") workspace->commandUndo.execute();
        else if (c == "redo") workspace->commandRedo.execute();
        else if (c == "state") {
            qInfo("  changes %d, selected %d, text %d, zoom %s", int(doc->changeCount.value()), workspace->documentVM()->selectedElements.count(), workspace->documentVM()->selectedText.count(), qPrintable(workspace->zoomLevelLabel()));
            for (const auto& e : workspace->documentVM()->selectedElements.items()) qInfo("   %s", qPrintable(e->bounds().toString(1)));
            for (const auto& e : workspace->documentVM()->selectedText.items()) qInfo("   '%s'", qPrintable(e->toString()));
            if (auto* f = view().window()->activeFocusItem()) qInfo("  focus %s '%s' at %g %g %gx%g", f->metaObject()->className(), qPrintable(f->objectName()), f->mapToScene({}).x(), f->mapToScene({}).y(), f->width(), f->height());
        } else if (c == "list") {
            for (const auto& a : doc->getPage(pageNumber)->searchAnnotations({})) qInfo("   type %d %s", int(a->type()), qPrintable(a->bounds().toString(1)));
        } else if (c == "save") { await(workspace->documentVM()->presentation().context.documents().saveDocument(doc)); QFile::remove(out + "/" + w[1]); QFile::copy(path("cache/" + doc->sourceName.value()), out + "/" + w[1]); qInfo("  saved %s: %lld", qPrintable(doc->sourceName.value()), QFileInfo(out + "/" + w[1]).size()); }
        else if (c == "pic") { QTest::qWait(w.value(2, "250").toInt()); view().window()->grabWindow().save(out + "/" + w[1] + ".png"); }
        else ADD_FAILURE() << "? " << line.toStdString();
    }
    for (auto& s : toasts->shown) qInfo("toast %s", qPrintable(s));
}
