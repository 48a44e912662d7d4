#pragma once

#include <atomic>
#include <document/IPdfObject.h>
#include <engine/Obj.h>

// Something in the file of an open document. A detached object keeps what it stands for, and can go back.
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
