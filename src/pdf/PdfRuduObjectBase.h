#pragma once

#include <atomic>
#include <document/IPdfObject.h>
#include <engine/Obj.h>

// An object in the file of an open document. A detached object still refers to its PDF object, and can be attached
// again.
class PdfRuduObjectBase : public virtual IPdfObject {
public:
    explicit PdfRuduObjectBase(rudu::Obj object) : _ruduObject(std::move(object)) { }

    PdfObjectState objectState() const final { return _state; }
    void setObjectState(PdfObjectState state) { _state = state; }

    const rudu::Obj& ruduObject() const { return _ruduObject; }

private:
    const rudu::Obj _ruduObject;
    std::atomic<PdfObjectState> _state = PdfObjectState::Attached;
};
