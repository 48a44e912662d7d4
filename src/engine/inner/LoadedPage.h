#pragma once

#include <engine/inner/Document.h>
#include <engine/Page.h>

#include <forward_list>

namespace rudu::inner {

inline fz_matrix toMuPdf(const Matrix2D& m)
{
    return {float(m.m11), float(m.m12), float(m.m21), float(m.m22), float(m.m31), float(m.m32)};
}

// A page that MuPDF has loaded. Use it only while its document is locked.
class LoadedPage {
public:
    explicit LoadedPage(const Page& page, bool isForDocument = false); // see `AppearanceSynthesisGuard`

    pdf_page* get() const { return reinterpret_cast<pdf_page*>(_page.get()); }
    // Returns the inverse of MuPDF's page transform, which rotates the page and turns the y axis downwards. With this
    // matrix, the page is drawn in page space.
    fz_matrix toPageSpace() const;

private:
    using PagePtr = std::unique_ptr<fz_page, Drop<fz_drop_page>>;

    static PagePtr load(const Page& page, bool isForDocument);

    const std::forward_list<TemporaryEntry> _temporaryEntries;
    const PagePtr _page;
};

} // namespace rudu::inner
