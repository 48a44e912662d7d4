#pragma once

namespace rudu {

// Starts the engine: once in a process, before anything else touches it. Further calls do nothing.
void initialize();

} // namespace rudu
