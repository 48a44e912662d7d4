#pragma once

#include <services/IHands.h>

// Write when the test says so.
class FakeHands : public IHands {
public:
    std::chrono::milliseconds sinceStroke = IHands::pause();

    std::chrono::milliseconds pause() const override { return sinceStroke; }
};
