/*
 * Decides whether a web address may be fetched, with one question to the user for a whole group of
 * addresses. announce ties the addresses to a shared Question; the first allows that finds it open
 * has ask show the alert, and the answer then serves the group. Consent is also remembered by
 * address in agreed and, while a KeepsAnswers lives, either answer by host in answers. allows
 * looks at agreed first, then at answers, then at the question.
 */
#include "tessavel/web/webconsent.h"

#include "platform/alert.h"
#include "platform/download.h"
#include "tessavel/longlist.h"
#include "tessavel/tessavelapp.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t MayFetch = 90073, WhoLearnsOfIt = 90074, Fetch = 90075, DontFetch = 90076;

bool askUser(const std::set<std::wstring>& hosts) {
    const std::wstring names = LongListText({hosts.begin(), hosts.end()}, ListedIn::Sentence);
    // Any result but 1 counts as a refusal.
    return Platform::runAlert({.kind = Platform::Alert::Kind::Caution,
                               .message = Zuv::FormatWideString(Zuv::MessageText(MayFetch), names),
                               .explanation = Zuv::MessageText(WhoLearnsOfIt),
                               .defaultText = Zuv::MessageText(Fetch),
                               .cancel = true,
                               .cancelText = Zuv::MessageText(DontFetch)}) == 1;
}

}  // namespace

void WebConsent::announce(const std::vector<std::wstring>& addresses) {
    const auto question = std::make_shared<Question>(Question{addresses, {}});
    for (const std::wstring& address : addresses) questions[address] = question;
}

void WebConsent::askAgain(const std::vector<std::wstring>& addresses) {
    std::vector<std::wstring> refused;
    // An open question has no answer yet, which is not equal to false, so it stays as it is.
    for (const std::wstring& address : addresses)
        if (const auto asked = questions.find(address);
            asked != questions.end() && asked->second->answer == false)
            refused.push_back(address);
    if (!refused.empty()) announce(refused);
}

void WebConsent::agree(const std::wstring& address) { agreed.insert(address); }

bool WebConsent::allows(const std::wstring& address) {
    const std::wstring host = Platform::webHost(address);
    if (host.empty() || hasAgreed(address)) return true;  // what is no address is never fetched
    if (answers && answers->contains(host)) {
        // Noted by address too, so that the consent outlasts the kept answers.
        if (answers->at(host)) agree(address);
        return answers->at(host);
    }
    if (!questions.contains(address)) announce({address});
    const auto question = questions[address];
    if (!question->answer) ask(*question);
    return *question->answer;
}

void WebConsent::ask(Question& question) {
    std::set<std::wstring> hosts;
    // The set names each host once: three addresses on two hosts give two names. Hosts with a kept
    // answer are left out, and their addresses get no consent from this question.
    for (const std::wstring& address : question.addresses)
        if (const std::wstring host = Platform::webHost(address); !host.empty())
            if (!answers || !answers->contains(host)) hosts.insert(host);
    question.answer = askUser(hosts);
    for (const std::wstring& host : hosts)
        if (answers) answers->emplace(host, *question.answer);
    for (const std::wstring& address : question.addresses)
        if (*question.answer && hosts.contains(Platform::webHost(address))) agree(address);
}

// Begins with an empty map, even if answers were being kept already.
WebConsent::KeepsAnswers::KeepsAnswers() { TheApp().lasting<WebConsent>().answers.emplace(); }
WebConsent::KeepsAnswers::~KeepsAnswers() { TheApp().lasting<WebConsent>().answers.reset(); }
