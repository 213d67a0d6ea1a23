#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

// Whether files may be fetched from the web. Documents and style libraries come from strangers, too, who
// would learn who opens them, and when: the user is asked first. What he has typed himself needs no question.
class WebConsent {
public:
    // These belong together: one question names all their hosts.
    void announce(const std::vector<std::wstring>& addresses);
    void askAgain(const std::vector<std::wstring>& addresses);  // about those that the user has refused
    void agree(const std::wstring& address);
    bool allows(const std::wstring& address);  // asks, if nobody has answered yet
    bool hasAgreed(const std::wstring& address) const { return agreed.contains(address); }

    // While it lives, the answer for a host holds for all documents.
    class KeepsAnswers {
    public:
        KeepsAnswers();
        ~KeepsAnswers();
        KeepsAnswers(const KeepsAnswers&) = delete;
        KeepsAnswers& operator=(const KeepsAnswers&) = delete;
    };

private:
    struct Question {
        std::vector<std::wstring> addresses;
        std::optional<bool> answer;
    };
    void ask(Question& question);

    std::map<std::wstring, std::shared_ptr<Question>> questions;  // by address
    std::set<std::wstring> agreed;
    std::optional<std::map<std::wstring, bool>> answers;  // by host, while they are kept
};
