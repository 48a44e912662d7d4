#pragma once

#include <presentation/builder/DocBuilderVM.h>
#include <views/pages/ThumbViewCode.h>

// Keeps the list of blocks and the thumbnails of the document builder in sync.
class DocBuilderCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(DocBuilderVM* viewModel MEMBER viewModel)
    Q_PROPERTY(ThumbViewCode* thumbs MEMBER thumbs)

public:
    QPointer<DocBuilderVM> viewModel;
    QPointer<ThumbViewCode> thumbs;

    // Marks the blocks that have a page in view, and the first page in view of each file.
    Q_INVOKABLE void markVisiblePages();
    Q_INVOKABLE int firstPageOf(DocBuilderArrangementVM* block) const; // index among all pages

    // Call them before and after the user drags a block.
    Q_INVOKABLE void rememberOrder();
    Q_INVOKABLE void reorder();

private:
    std::vector<std::shared_ptr<DocBuilderArrangementVM>> _arrangementsBeforeReorder;
};
