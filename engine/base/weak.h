#pragma once
// Points to a counted object without keeping it: null once the object is gone.
#include "engine/base/ref.h"
#include <atomic>
#include <memory>

std::shared_ptr<const std::atomic<bool>> lifeOf(Ref* object);  // true until it is destroyed

template <class T> class WeakObject {
public:
    WeakObject() = default;
    WeakObject(T* object) : m_object(object), m_life(object ? lifeOf(object) : nullptr) {}
    T* get() const { return m_life && *m_life ? m_object : nullptr; }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get(); }

private:
    T* m_object = nullptr;
    std::shared_ptr<const std::atomic<bool>> m_life;
};
