/*
 * Carries either a value or a Failure in one variant, built implicitly from whichever a function
 * returns. Test it as a bool before reading: std::get throws std::bad_variant_access when the
 * other one is inside.
 */
#pragma once
// For files and network: a result that the caller must look at.
#include <fmt/format.h>
#include <string>
#include <variant>

struct Failure {
    std::string what;
    int code = 0;
};

template <class T> class [[nodiscard]] Result {
public:
    Result(T value) : m_content(std::move(value)) {}
    Result(Failure failure) : m_content(std::move(failure)) {}
    explicit operator bool() const { return m_content.index() == 0; }
    T& operator*() { return std::get<0>(m_content); }
    const T& operator*() const { return std::get<0>(m_content); }
    T* operator->() { return &std::get<0>(m_content); }
    const T* operator->() const { return &std::get<0>(m_content); }
    const Failure& failure() const { return std::get<1>(m_content); }

private:
    std::variant<T, Failure> m_content;
};
