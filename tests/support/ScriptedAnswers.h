#pragma once

#include <deque>
#include <functional>
#include <gtest/gtest.h>
#include <optional>
#include <QStringList>
#include <vector>

// Answers questions with the values that the test has set. A question without such an answer fails the test.
class ScriptedAnswers {
public:
    std::deque<std::optional<bool>> answers;
    std::vector<QString> shown; // questions and messages, with their complete text
    std::function<void()> beforeAnswer = [] { };

protected:
    std::optional<bool> answer(const QStringList& question)
    {
        shown.push_back(question.join(u'|'));
        beforeAnswer();
        if (answers.empty()) {
            ADD_FAILURE() << "The test has no answer to this question: " << shown.back().toStdString();
            return std::nullopt;
        }
        const auto answer = answers.front();
        answers.pop_front();
        return answer;
    }
};
