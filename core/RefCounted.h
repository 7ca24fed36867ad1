#pragma once

// Objects that count their owners, and the handle that keeps the count right. An object is born with one reference,
// which belongs to whoever made it; the last release destroys it.

#include <concepts>
#include <cstdint>
#include <utility>

#include "platform/Require.h"
#include "platform/SharedCount.h"

class RefCounted {
public:
    RefCounted() = default;
    RefCounted(const RefCounted&) {}  // a copy begins a life of its own
    RefCounted& operator=(const RefCounted&) { return *this; }
    virtual ~RefCounted() = default;

    void AddReference() const { references.Add(); }
    // The references that are left.
    int32_t Release() const {
        const int32_t left = references.Release();
        if (left == 0) delete this;
        return left;
    }
    int32_t References() const { return references.Owners(); }

private:
    mutable platform::SharedCount references{1};
};

// The same for objects whose owners are all on one thread: `class Request : public LocallyCounted<Request>`.
template <class T>
class LocallyCounted {
public:
    void AddReference() { references++; }
    int32_t Release() {
        const int32_t left = --references;
        if (left == 0) delete static_cast<T*>(this);
        return left;
    }

protected:
    ~LocallyCounted() = default;

private:
    int32_t references = 1;
};

template <class T>
class RefHandle {
public:
    constexpr RefHandle() = default;
    RefHandle(const RefHandle& other) : RefHandle(Share(other.object)) {}
    RefHandle(RefHandle&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <std::derived_from<T> Derived>
    RefHandle(RefHandle<Derived> other) noexcept : object(other.Detach()) {}
    ~RefHandle() { Release(); }
    RefHandle& operator=(RefHandle other) noexcept {
        std::swap(object, other.object);
        return *this;
    }

    // Takes over a reference that the caller owns; Share adds one.
    static RefHandle Adopt(T* object) { return RefHandle(object); }
    static RefHandle Share(T* object) {
        if (object) object->AddReference();
        return RefHandle(object);
    }

    T* Get() const { return object; }
    T* operator->() const { return &**this; }
    T& operator*() const {
        platform::Require(object, "a handle without an object is used");
        return *object;
    }
    explicit operator bool() const { return object != nullptr; }
    friend bool operator==(const RefHandle& a, const RefHandle& b) { return a.object == b.object; }

    // Gives the reference up; the references that are left, 0 without an object.
    int32_t Release() {
        T* released = std::exchange(object, nullptr);
        return released ? released->Release() : 0;
    }
    // Hands the reference to the caller.
    T* Detach() { return std::exchange(object, nullptr); }

private:
    explicit RefHandle(T* owned) : object(owned) {}

    T* object = nullptr;
};

template <class T, class... Arguments>
RefHandle<T> MakeRef(Arguments&&... arguments) {
    return RefHandle<T>::Adopt(new T(std::forward<Arguments>(arguments)...));
}
