#pragma once

#include <memory>
#include <optional>
#include <string>

#include "kstnkr/attributes/krattribute.h"

namespace Zuv {

// What a document knows of all attributes of one name: their type, and perhaps how their value is computed.
class Attrstyle : public Handlable {
public:
    // Of a record that has no such attribute stored. The letter tells what it is: P a primitive, R an object
    // or assembly, O a class of objects, L a layer; for W, a window, there is no record. Nothing when there
    // is no value.
    class Computation : public Handlable {
    public:
        virtual std::optional<std::wstring> text(wchar_t, const KRPtrBase&, const void* /*context*/) const {
            return {};
        }
        virtual std::optional<double> number(wchar_t, const KRPtrBase&, const void* /*context*/) const {
            return {};
        }
    };

    virtual Quark mnemonic() const = 0;
    virtual KRAttribute::Type attType() const { NotHere(L"Attrstyle::attType"); }
    virtual std::wstring findWordAtIndex(std::uint16_t) const { NotHere(L"Attrstyle::findWordAtIndex"); }
    virtual double storedToDisplay() const { NotHere(L"Attrstyle::storedToDisplay"); }  // a factor

    bool isComputed() const { return bool(computation_); }
    const Handle<const Computation>& constComputation() const { return computation_; }

protected:
    explicit Attrstyle(Handle<const Computation> computation = {}) : computation_(std::move(computation)) {}

private:
    Handle<const Computation> computation_;
};

// An attribute with the computed value, which isn't stored; nothing when the style gives none. The context
// goes to the computation.
std::unique_ptr<KRAttribute> computedAttribute(const KRPtrBase& parent, const void* context,
                                               const Attrstyle& style);

// To the nearest integer, halves away from zero. What doesn't fit is an error.
std::int32_t roundToInt(double value);

}  // namespace Zuv
