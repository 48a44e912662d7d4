#pragma once

#include <presentation/builder/DocBuilderVM.h>
#include <views/pages/ThumbViewCode.h>

// Keeps the two lists of the document builder in sync: the blocks (one for each file), and the thumbnails of all pages.
class DocBuilderCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(DocBuilderVM* viewModel MEMBER viewModel)
    Q_PROPERTY(ThumbViewCode* thumbs MEMBER thumbs)

public:
    QPointer<DocBuilderVM> viewModel;
    QPointer<ThumbViewCode> thumbs;

    // Marks the blocks whose pages are among the visible thumbnails, and the first visible thumbnail of each block.
    Q_INVOKABLE void markVisiblePages();
    Q_INVOKABLE int firstPageOf(DocBuilderArrangementVM* block) const; // index among all pages

    Q_INVOKABLE void rememberOrder(); // called when the user starts to drag a block
    Q_INVOKABLE void reorder(); // called when the user has dropped the block

private:
    std::vector<std::shared_ptr<DocBuilderArrangementVM>> _arrangementsBeforeReorder;
};
