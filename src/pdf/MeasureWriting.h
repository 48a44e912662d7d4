#pragma once

#include <document/IPdfMeasure.h>
#include <document/IPdfViewport.h>
#include <engine/Obj.h>

// Scales, their units and measuring regions as dictionaries of a PDF file. Called while the engine is held.
namespace RuduExtensions {

// Null when there is none under this key. What it answers holds its values: it is read without the engine.
std::shared_ptr<const IPdfMeasure> getMeasure(const rudu::Obj& dictionary, const char* key);

void write(rudu::Obj dictionary, const IPdfMeasure& measure);
void write(rudu::Obj dictionary, const IPdfViewport& viewport);

} // namespace RuduExtensions
