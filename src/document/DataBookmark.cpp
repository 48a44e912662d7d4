#include <document/DataBookmark.h>

DataBookmark::DataBookmark(std::shared_ptr<IPdfBookmark> source)
    : _index(source->index()), _targetPage(source->targetPage()), _fitMode(source->fitMode()), _scale(source->scale()),
      _offset(source->offset()), _title(source->title()), _associatedBookmark(std::move(source))
{
}
