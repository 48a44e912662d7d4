#pragma once

#include <services/IHands.h>

// Reports the writing activity that the test has set.
class FakeHands : public IHands {
public:
    std::chrono::milliseconds sinceStroke = IHands::pause();

    std::chrono::milliseconds pause() const override { return sinceStroke; }
};
