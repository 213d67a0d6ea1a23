#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <type_traits>
#include <utility>

#include "zuvcore/interlock.h"

namespace Zuv {

// An object that lives as long as some Handle holds it. A new one has no reference yet: give it to a Handle
// at once (MakeHandle does), and never put one on the stack that Handles are made of.
class Handlable {
public:
    // Each copy is an object of its own: references to the original don't count for it.
    Handlable() = default;
    Handlable(const Handlable&) {}
    Handlable& operator=(const Handlable&) { return *this; }

    std::int32_t ref() const { return ++count_; }
    std::int32_t deref() const;

    // 1 tells a holder that nobody else has the object, so that it may be changed in place.
    std::int32_t refCount() const { return count_.load(std::memory_order_acquire); }

protected:
    virtual ~Handlable() = default;

private:
    mutable std::atomic<std::int32_t> count_{0};
};

inline std::int32_t Handlable::deref() const {
    const std::int32_t left = --count_;
    if (left == 0) {
        count_ = 1;  // so that a Handle which the destructor takes on its own object doesn't delete it again
        delete this;
    }
    return left;
}

// A counted reference, or none. T may be const.
template <class T>
class Handle {
public:
    Handle() = default;
    Handle(std::nullptr_t) {}
    Handle(T* object) : object_(object) {
        if (object_) object_->ref();
    }
    Handle(const Handle& other) : Handle(other.object_) {}
    Handle(Handle&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Handle(const Handle<U>& other) : Handle(other.get()) {}
    ~Handle() {
        if (object_) object_->deref();
    }

    // The old object goes last: the new one may belong to it, as in `item = item->next`.
    Handle& operator=(Handle other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }

    template <class U>
    friend bool operator==(const Handle& a, const Handle<U>& b) {
        return a.get() == b.get();
    }
    friend bool operator==(const Handle& a, const T* b) { return a.object_ == b; }
    friend bool operator==(const Handle& a, std::nullptr_t) { return !a.object_; }

private:
    T* object_ = nullptr;
};

template <class T, class... Arguments>
Handle<T> MakeHandle(Arguments&&... arguments) {
    return new T(std::forward<Arguments>(arguments)...);
}

// A number that no other call in this run gives: 1, 2, 3, …
std::int32_t NewSerialNumber();

}  // namespace Zuv

template <class T>
struct std::hash<Zuv::Handle<T>> {
    std::size_t operator()(const Zuv::Handle<T>& handle) const { return std::hash<T*>()(handle.get()); }
};
