#pragma once

namespace rudu {

// Initializes the PDF engine, or throws. Call it at startup; further calls have no effect.
void initialize();

} // namespace rudu
