/*
 * Gives tests a document that records whether it was modified, parameters for a blank picture, and
 * a fixed table of the texts that names are formatted with. Call UseTestTexts before the code
 * under test asks for a text, since it installs the lookup that answers.
 */
#pragma once

#include <map>
#include <string>

#include "tvlmain/document/document.h"
#include "zuvcore/messages.h"

class TestDocument : public VumoDocument {
public:
    void setModified(bool value) override { modified = value; }
    bool modified = false;
};

// A blank one that is ready for painting.
inline NewDocumentParams BlankParams(int width, int height, int kind = NewDocumentParams::Plan) {
    NewDocumentParams params;
    params.kind = kind;
    params.width = width;
    params.height = height;
    params.nearDepth = 10;
    params.farDepth = 1010;
    return params;
}

// The texts that documents format names with.
inline void UseTestTexts() {
    Zuv::SetTextLookup([](std::uint32_t number, std::wstring& text) {
        static const std::map<std::uint32_t, std::wstring> texts = {
            {10000, L"Paint 1"}, {10071, L"%ls: %ls"},   {10096, L"no depth"},
            {10099, L"%ls mm"},  {10101, L"%ls m"},      {10104, L"%ls in"},
            {10131, L"%ls #%d"}, {10619, L"Layer %llu"}, {10628, L"Base picture"},
        };
        // A number that isn't in the table answers false and leaves the caller's text as it was.
        const auto found = texts.find(number);
        if (found == texts.end()) return false;
        text = found->second;
        return true;
    });
}
