#pragma once

#include <pdf/PdfRuduObjectBase.h>
#include <pdf/PdfRuduPage.h>

class DataPageElementBase;

// An element on a page. The functions that change it require an EngineLock.
class PdfRuduElementBase : public PdfRuduObjectBase, public virtual IPdfElement {
public:
    PdfRuduElementBase(rudu::Obj object, std::shared_ptr<PdfRuduPage> page, int index)
        : PdfRuduObjectBase(std::move(object)), _page(std::move(page)), _index(index)
    {
    }

    std::shared_ptr<IPdfPage> page() const final { return _page.get(); }
    int index() const final { return _index; }

    std::shared_ptr<PdfRuduPage> ruduPage() const { return _page.get(); }
    void setPage(std::shared_ptr<PdfRuduPage> page) { _page.set(std::move(page)); }
    void setIndex(int index) { _index = index; }

    virtual void updateBounds(const Rectangle2D& bounds) = 0;
    virtual void transform(const Matrix2D& matrix) = 0;
    virtual void update(const std::shared_ptr<DataPageElementBase>& record) = 0;

private:
    Published<PdfRuduPage> _page;
    std::atomic<int> _index;
};
