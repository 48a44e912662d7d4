#include "ViewFixture.h"

namespace {

class CardModel : public ViewModelBase {
    Q_OBJECT
    Q_CLASSINFO("View", "Card")
    PROPERTY(QString, name, setName)

public:
    explicit CardModel(QString name) : _name(std::move(name)) { }
};

class BadgeModel : public CardModel {
    Q_OBJECT
    Q_CLASSINFO("View", "Badge")

public:
    using CardModel::CardModel;
};

class NamelessModel : public CardModel {
    Q_OBJECT
    Q_CLASSINFO("View", "NobodyHasWrittenIt")

public:
    using CardModel::CardModel;
};

class ViewRegionTest : public ViewTest {
protected:
    void showRegion(const QByteArray& details)
    {
        show("ViewRegion { " + details + " }", {});
        region = &view();
    }
    void give(const std::shared_ptr<CardModel>& viewModel)
    {
        region->setProperty("viewModel", QVariant::fromValue<ViewModelBase*>(viewModel.get()));
    }
    QQuickItem* content() const { return region->property("content").value<QQuickItem*>(); }
    QString shown() const { return content() ? content()->property("shown").toString() : "nothing"; }
    bool waitToShow(const QString& text)
    {
        return waitUntil([&] { return shown() == text && content()->property("state") == "Activated"; });
    }

    QQuickItem* region = nullptr;
    const std::shared_ptr<CardModel> a = makeShared<CardModel>("A");
    const std::shared_ptr<CardModel> b = makeShared<CardModel>("B");
    const std::shared_ptr<CardModel> c = makeShared<BadgeModel>("C");
};

} // namespace

TEST_F(ViewRegionTest, viewModelIsActiveWhileTheRegionIsInAWindow)
{
    showRegion("");
    give(a);
    EXPECT_EQ(shown(), "A");
    EXPECT_TRUE(a->isActive());
    EXPECT_TRUE(waitToShow("A"));

    give(b);
    EXPECT_EQ(shown(), "A"); // the fade-out animation is still running
    EXPECT_TRUE(waitToShow("B"));
    EXPECT_EQ(b->activationCount(), 1);
    EXPECT_TRUE(a->isActive());

    auto* const window = region->parentItem();
    region->setParentItem(nullptr);
    EXPECT_FALSE(b->isActive());
    give(c);
    EXPECT_TRUE(waitUntil([&] { return shown() == "badge of C"; }));
    EXPECT_FALSE(c->isActive());
    region->setParentItem(window);
    EXPECT_TRUE(c->isActive());
    EXPECT_EQ(content()->size(), region->size());
    hide();
    EXPECT_FALSE(c->isActive());
    EXPECT_TRUE(a->isActive());
}

TEST_F(ViewRegionTest, lastOfSeveralQuickChangesIsShown)
{
    for (const char* details : {"", "isRecyclingEnabled: true"}) {
        showRegion(details);
        give(a);
        ASSERT_TRUE(waitToShow("A"));
        give(c);
        give(a);
        give(b);
        EXPECT_TRUE(waitToShow("B")) << details;
        give(nullptr);
        EXPECT_TRUE(waitUntil([&] { return !content(); })) << details;
        hide();
    }
    EXPECT_EQ(c->activationCount(), 0);
}

TEST_F(ViewRegionTest, recyclingKeepsTheViewForAViewModelOfTheSameType)
{
    showRegion("isRecyclingEnabled: true");
    give(a);
    auto* const view = content();
    give(b);
    EXPECT_EQ(content(), view);
    EXPECT_EQ(shown(), "B");
    EXPECT_EQ(b->activationCount(), 0);
    give(c);
    EXPECT_TRUE(waitUntil([&] { return shown() == "badge of C"; }));
    hide();
}

TEST_F(ViewRegionTest, viewPropertySelectsAnotherView)
{
    showRegion("view: 'Badge'");
    give(a);
    EXPECT_EQ(shown(), "badge of A");
    region->setProperty("view", "Card");
    EXPECT_TRUE(waitToShow("A"));
    hide();
}

TEST_F(ViewRegionTest, templatesReplaceAMissingViewModelOrView)
{
    const auto unknown = makeShared<NamelessModel>("X");
    const QByteArray fallback = R"(
        emptyTemplate: Item { property string shown: "empty" }
        fallbackTemplate: Item { property QtObject viewModel; property string shown: "no view for " + viewModel?.name }
    )";
    showRegion(fallback);
    EXPECT_EQ(shown(), "empty");
    give(unknown);
    EXPECT_EQ(shown(), "no view for X");
    EXPECT_TRUE(unknown->isActive());
    await(unknown->deactivate());
    hide();

    showRegion(fallback + "isFallbackDataBound: false");
    give(unknown);
    EXPECT_EQ(shown(), "no view for undefined");
    EXPECT_FALSE(unknown->isActive());
    hide();
}

TEST_F(ViewRegionTest, viewKeepsItsViewModelAlive)
{
    showRegion("");
    auto short_ = makeShared<CardModel>("short");
    const std::weak_ptr<CardModel> life = short_;
    give(short_);
    ASSERT_TRUE(waitToShow("short"));
    short_.reset();
    EXPECT_EQ(shown(), "short");
    give(a);
    EXPECT_EQ(shown(), "short");
    EXPECT_TRUE(waitToShow("A"));
    EXPECT_TRUE(waitUntil([&] { return life.expired(); }));
    hide();
}

TEST_F(ViewRegionTest, listShowsEachItemInTheViewOfItsType)
{
    ObservableCollection<std::shared_ptr<CardModel>> items({a, c, makeShared<NamelessModel>("X")});
    show(R"(ListView {
        delegate: ViewTemplateSelector {
            fallbackTemplate: Item { readonly property string shown: "no view"; implicitHeight: 10 }
        }
    })",
        {{"model", QVariant::fromValue<QObject*>(&items)}});
    const auto shownAt = [&](int index) {
        QQuickItem* row = nullptr;
        QMetaObject::invokeMethod(&view(), "itemAtIndex", Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
        auto* const content = row ? row->property("content").value<QQuickItem*>() : nullptr;
        return content ? QStringLiteral("%1 at %2").arg(content->property("shown").toString()).arg(row->y())
                       : "nothing";
    };
    EXPECT_EQ(shownAt(0), "A at 0");
    EXPECT_EQ(shownAt(1), "badge of C at 30");
    EXPECT_EQ(shownAt(2), "no view at 80");
    EXPECT_FALSE(a->isActive());
    hide();
}

#include "ViewRegionTest.moc"
