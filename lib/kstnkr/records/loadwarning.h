#pragma once

#include <compare>
#include <string>

#include "kstnkr/lines/krphoto.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/krprim.h"

// What is wrong with a drawing without keeping it from being read. A document collects warnings, each once:
// they have an order for that.
namespace Zuv::YellowShriek {

class Warning : public Handlable {
public:
    virtual std::wstring text() const = 0;
    virtual std::wstring detailText() const { return text(); }
    virtual bool isResolved(const ConstKSTNDocument& document) const = 0;
    void writeXml(XMLWriter& writer, const ConstKSTNDocument& document) const;

    // By class, then by record, then by what is wrong.
    bool lessThan(const Warning& other) const { return compare(other) < 0; }
    std::strong_ordering compare(const Warning& other) const;

protected:
    explicit Warning(const KRPtrBase& record);

    virtual const wchar_t* typeWord() const = 0;
    virtual std::vector<std::wstring> ownTexts() const = 0;  // in the XML form, after where the record is
    virtual int order() const = 0;                           // among the classes

    KRPtrBase record_;  // which may have gone since
    bool isOfPrimitive_;
    std::wstring layerName_, ocdName_;
    PriLinkPath path_;
};

// Of the photo of a window
class BrokenPhotoWarning : public Warning {
public:
    bool isResolved(const ConstKSTNDocument& document) const override;  // it isn't marked any more

protected:
    BrokenPhotoWarning(const KRWindowPhoto& photo, const std::wstring& reason);
    const wchar_t* typeWord() const override { return L"BrokenPhotoWarning"; }
    std::vector<std::wstring> ownTexts() const override { return {document_, window_, reason_}; }

    std::wstring document_, window_, reason_;
};

class BrokenPhotoDocWarning final : public BrokenPhotoWarning {
public:
    BrokenPhotoDocWarning(const KRWindowPhoto& photo, const std::wstring& reason)
        : BrokenPhotoWarning(photo, reason) {}
    std::wstring text() const override;
    std::wstring detailText() const override;

private:
    int order() const override { return 1; }
};

class BrokenPhotoWndWarning final : public BrokenPhotoWarning {
public:
    BrokenPhotoWndWarning(const KRWindowPhoto& photo, const std::wstring& reason, bool flag)
        : BrokenPhotoWarning(photo, reason), flag_(flag) {}
    std::wstring text() const override;
    std::wstring detailText() const override;

private:
    int order() const override { return 2; }

    bool flag_;
};

// A name in a photo that the document's name mapper doesn't know.
class MissingPrimAliasWarning final : public Warning {
public:
    enum Kind { WindowName = 2, FileName = 3, DocumentName = 4 };

    MissingPrimAliasWarning(const KRPrim& prim, const std::wstring& alias, Kind kind);
    std::wstring text() const override;
    bool isResolved(const ConstKSTNDocument& document) const override;

private:
    const wchar_t* typeWord() const override { return L"MissingAliasForPrimitive"; }
    std::vector<std::wstring> ownTexts() const override { return {alias_}; }
    int order() const override { return 3; }

    std::wstring alias_;
    Kind kind_;
};

class MissingObjectStyleWarning final : public Warning {
public:
    explicit MissingObjectStyleWarning(const KRObjectLike& objectLike);
    std::wstring text() const override;
    bool isResolved(const ConstKSTNDocument& document) const override;

private:
    const wchar_t* typeWord() const override { return L"MissingObjectStyleWarning"; }
    std::vector<std::wstring> ownTexts() const override { return {style_.text()}; }
    int order() const override { return 4; }

    Quark style_;
};

}  // namespace Zuv::YellowShriek

namespace Zuv {

// Names in photos, as the document's name mapper translates them. A name that it doesn't know is a warning.
std::wstring mapPhotoFileName(const KRPrim& photo, const std::wstring& name);
std::wstring mapWindowFileName(const KRPrim& photo, const std::wstring& name);
std::wstring mapPhotoDocumentName(const KRPrim& photo, const std::wstring& name);
std::wstring windowFileName(const ConstKSTNDocument& document, const std::wstring& name, std::wstring& alias);

}  // namespace Zuv
