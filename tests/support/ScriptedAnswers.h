#pragma once

#include <deque>
#include <functional>
#include <gtest/gtest.h>
#include <optional>
#include <QStringList>
#include <vector>

// A user who answers what was written down for them, and is surprised by any other question.
class ScriptedAnswers {
public:
    std::deque<std::optional<bool>> answers;
    std::vector<QString> shown; // questions and messages, with everything that is to be read on them
    std::function<void()> beforeAnswer = [] { };

protected:
    std::optional<bool> answer(const QStringList& question)
    {
        shown.push_back(question.join(u'|'));
        beforeAnswer();
        if (answers.empty()) {
            ADD_FAILURE() << "Nobody expected this question: " << shown.back().toStdString();
            return std::nullopt;
        }
        const auto answer = answers.front();
        answers.pop_front();
        return answer;
    }
};
