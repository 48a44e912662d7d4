#pragma once

#include <presentation/builder/DocBuilderSource.h>
#include <presentation/pages/PageThumbVM.h>

// A page of the new document: a page of a source file, with a rotation of its own. A page that is included twice has
// two view models.
class DocBuilderPageVM : public PageThumbVM {
    Q_OBJECT

public:
    DocBuilderPageVM(std::shared_ptr<const DocBuilderSource> source, quint32 pageNumber)
        : PageThumbVM(source->pdf->getPage(pageNumber), source->cache), source(std::move(source))
    {
        setPageNumber(static_cast<int>(pageNumber));
        setDescription(this->source->file->name());
    }

    std::shared_ptr<const DocBuilderSource> source;

    // Shows the same page of a newer version of the file.
    void replaceSource(std::shared_ptr<const DocBuilderSource> newer)
    {
        source = std::move(newer);
        show(source->pdf->getPage(static_cast<quint32>(pageNumber())), source->cache);
    }
    std::shared_ptr<DocBuilderPageVM> copy() const
    {
        auto copy = makeShared<DocBuilderPageVM>(source, static_cast<quint32>(pageNumber()));
        copy->rotateTo(rotation());
        return copy;
    }
    void rotateTo(PageRotation rotation)
    {
        setRotation(rotation);
        setRotationInDegrees(static_cast<int>(rotation));
    }
};
