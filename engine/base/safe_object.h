#pragma once
#include <utility>

// Holds one reference to an object derived from Ref, or null. The size of a pointer, copied by value.
template <class T> class CCSafeObject {
public:
    CCSafeObject() noexcept = default;
    CCSafeObject(T* object) : m_object(object) {
        if (m_object) m_object->retain();
    }
    CCSafeObject(const CCSafeObject& other) : CCSafeObject(other.m_object) {}
    CCSafeObject(CCSafeObject&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    ~CCSafeObject() {
        if (m_object) m_object->release();
    }

    CCSafeObject& operator=(T* object) {
        // First: the old object may be all that keeps the new one.
        if (object) object->retain();
        if (T* old = std::exchange(m_object, object)) old->release();
        return *this;
    }
    CCSafeObject& operator=(const CCSafeObject& other) { return *this = other.m_object; }
    CCSafeObject& operator=(CCSafeObject&& other) {
        if (this != &other)
            if (T* old = std::exchange(m_object, std::exchange(other.m_object, nullptr))) old->release();
        return *this;
    }

    // Takes over the reference that `new` gave, without another one.
    static CCSafeObject adopt(T* object) {
        CCSafeObject holder;
        holder.m_object = object;
        return holder;
    }

    T* get() const noexcept { return m_object; }
    T* operator->() const noexcept { return m_object; }
    T& operator*() const noexcept { return *m_object; }
    operator T*() const noexcept { return m_object; }

private:
    T* m_object = nullptr;
};
