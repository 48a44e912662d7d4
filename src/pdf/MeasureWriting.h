#pragma once

#include <document/IPdfMeasure.h>
#include <document/IPdfViewport.h>
#include <engine/Obj.h>

// Functions that read and write scales, number formats and viewports as PDF dictionaries. The caller must hold an
// EngineLock.
namespace RuduExtensions {

// Returns a copy of the scale in the entry `key`, which can be read without the lock. Returns null if there is no such
// entry.
std::shared_ptr<const IPdfMeasure> getMeasure(const rudu::Obj& dictionary, const char* key);

void write(rudu::Obj dictionary, const IPdfMeasure& measure);
void write(rudu::Obj dictionary, const IPdfViewport& viewport);

} // namespace RuduExtensions
