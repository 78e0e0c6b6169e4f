#pragma once
// A question that a lower layer asks of a higher one. Whoever owns the answer gives it at start, and a test fails on each that nobody has
// answered. Until then, as where a layer is tested alone, the answer is an empty one, or the one that the hook was made with.
//
//     Hook<bool(int id)> isOpen{"isOpen"};                            // in the asking layer's ...Hooks.h
//     cityHooks().isOpen = [](int id) { return gates().isOpen(id); };  // where the answering feature registers
#include <cstddef>
#include <functional>
#include <vector>

class AnyHook {
public:
    explicit AnyHook(const char* name);
    AnyHook(const AnyHook& other) : m_isFilled(other.m_isFilled), m_name(other.m_name) {}  // nobody asks a copy
    AnyHook& operator=(const AnyHook& other) {
        m_isFilled = other.m_isFilled;
        return *this;
    }
    ~AnyHook();
    explicit operator bool() const { return m_isFilled; }
    const char* name() const { return m_name; }
    static const std::vector<const AnyHook*>& all();

protected:
    bool m_isFilled = false;

private:
    const char* m_name;
};

template <class Signature> class Hook;
template <class Answer, class... Arguments> class Hook<Answer(Arguments...)> : public AnyHook {
public:
    using Function = std::function<Answer(Arguments...)>;
    explicit Hook(const char* name, Function byDefault = nullptr) : AnyHook(name), m_answer(std::move(byDefault)) {}

    template <class F>
        requires std::is_invocable_r_v<Answer, F&, Arguments...> && (!std::is_base_of_v<AnyHook, F>)
    Hook& operator=(F answer) {
        m_answer = std::move(answer);
        m_isFilled = bool(m_answer);
        return *this;
    }
    Hook& operator=(std::nullptr_t) {
        m_answer = nullptr;
        m_isFilled = false;
        return *this;
    }
    Answer operator()(Arguments... arguments) const { return m_answer ? m_answer(std::forward<Arguments>(arguments)...) : Answer(); }

private:
    Function m_answer;
};
