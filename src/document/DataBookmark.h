#pragma once

#include <document/IPdfBookmark.h>

class DataBookmark : public virtual IPdfBookmark {
public:
    DataBookmark() = default;
    // Copies everything but the parent.
    explicit DataBookmark(std::shared_ptr<IPdfBookmark> source);

    PdfObjectType objectType() const final { return PdfObjectType::Bookmark; }
    PdfObjectState objectState() const final { return PdfObjectState::New; }
    std::shared_ptr<IPdfBookmark> parent() const final { return _parent; }
    int index() const final { return _index; }
    std::shared_ptr<IPdfPage> targetPage() const final { return _targetPage; }
    PageFitMode fitMode() const final { return _fitMode; }
    double scale() const final { return _scale; }
    Point2D offset() const final { return _offset; }
    QString title() const final { return _title; }

    // Sibling after which a new bookmark is inserted. If it is null, `index` determines the position.
    const std::shared_ptr<IPdfBookmark>& previous() const { return _previous; }
    const std::shared_ptr<IPdfBookmark>& associatedBookmark() const { return _associatedBookmark; }

    void setParent(std::shared_ptr<IPdfBookmark> parent) { _parent = std::move(parent); }
    void setPrevious(std::shared_ptr<IPdfBookmark> sibling) { _previous = std::move(sibling); }
    void setIndex(int index) { _index = index; }
    void setTargetPage(std::shared_ptr<IPdfPage> page) { _targetPage = std::move(page); }
    void setFitMode(PageFitMode mode) { _fitMode = mode; }
    void setScale(double scale) { _scale = scale; }
    void setOffset(const Point2D& offset) { _offset = offset; }
    void setTitle(QString title) { _title = std::move(title); }

private:
    std::shared_ptr<IPdfBookmark> _parent;
    std::shared_ptr<IPdfBookmark> _previous;
    int _index = 0;
    std::shared_ptr<IPdfPage> _targetPage;
    PageFitMode _fitMode = PageFitMode::FitPage;
    double _scale = 0;
    Point2D _offset;
    QString _title;
    std::shared_ptr<IPdfBookmark> _associatedBookmark;
};
