#pragma once

#include <services/IUserActivity.h>

// Reports the writing activity that the test has set.
class FakeUserActivity : public IUserActivity {
public:
    std::chrono::milliseconds sinceStroke = IUserActivity::idleTime();

    std::chrono::milliseconds idleTime() const override { return sinceStroke; }
};
