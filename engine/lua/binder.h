#pragma once
// Gives native functions to scripts, a row each. How many arguments there must be, their conversions and the result follow from the type:
//
//     bindClass<Label>(scripts, {"cc.Label", "cc.Node"}, {
//         {"setString", &Label::setString},                                       // on an object
//         {"setWidth", [](Label& label, float width) { ... }},                    // likewise: the first is a reference
//         {"create", [](const std::string& text, int size) { ... }, {24.}},       // on the class; the size may be left off
//     });
//
// Scripts call all of them with a colon. A pointer may be nil, a reference may not. Nothing runs unless all arguments fit.
#include "engine/base/convert.h"
#include "engine/base/geometry.h"
#include "engine/host/json.h"
#include "script.h"
#include <lua.hpp>

namespace binder {

template <class T> using Plain = std::remove_cvref_t<T>;
template <class T>
concept Object = std::is_base_of_v<Ref, Plain<T>>;
template <class T>
concept Pointer = std::is_pointer_v<T> && Object<std::remove_pointer_t<T>>;
template <class T>
concept List = requires(Plain<T> list) { list.push_back(nullptr); };  // of objects, written as a table

template <class T> T* objectAt(lua_State* L, int index) { return dynamic_cast<T*>(ScriptEngine::getInstance()->objectAt(L, index)); }

// Null where an element is of another kind.
template <class T> std::vector<T*> listAt(lua_State* L, int index) {
    std::vector<T*> list;
    for (int i = 1, count = int(lua_objlen(L, index)); i <= count; ++i) {
        lua_rawgeti(L, index, i);
        list.push_back(objectAt<T>(L, -1));
        lua_pop(L, 1);
    }
    return list;
}

template <class A> decltype(auto) argument(lua_State* L, int index) {
    using T = Plain<A>;
    if constexpr (Object<T>) return *objectAt<T>(L, index);
    else if constexpr (Pointer<T>) return objectAt<std::remove_pointer_t<T>>(L, index);
    else if constexpr (List<T>) return listAt<std::remove_pointer_t<typename T::value_type>>(L, index);
    else if constexpr (std::is_same_v<T, ScriptFunction>) return ScriptFunction(L, index);
    else if constexpr (std::is_same_v<T, bool>) return lua_toboolean(L, index) != 0;
    else if constexpr (std::is_floating_point_v<T>) return T(lua_tonumber(L, index));
    else if constexpr (std::is_integral_v<T>) {
        using Limits = std::numeric_limits<T>;
        return T(std::clamp<long long>(
            saturated(lua_tonumber(L, index)), Limits::min(), std::min<unsigned long long>(Limits::max(), LLONG_MAX)));
    } else {
        size_t size = 0;
        const char* text = lua_tolstring(L, index, &size);
        return std::string(text, size);
    }
}

template <class A> bool fits(lua_State* L, int index) {
    using T = Plain<A>;
    if constexpr (Object<T>) return objectAt<T>(L, index) != nullptr;
    else if constexpr (Pointer<T>) return lua_isnil(L, index) || argument<T>(L, index);
    else if constexpr (List<T>) return lua_istable(L, index) && std::ranges::count(argument<T>(L, index), nullptr) == 0;
    else if constexpr (std::is_same_v<T, ScriptFunction>) return lua_isfunction(L, index);
    else if constexpr (std::is_same_v<T, bool>) return lua_isboolean(L, index);
    else if constexpr (std::is_arithmetic_v<T>) return lua_isnumber(L, index);
    else return lua_isstring(L, index);
}

void push(lua_State* L, const Value& json);  // as tables
void push(lua_State* L, const Rect& rect);   // {x, y, width, height}, and so on
void push(lua_State* L, const Size& size);
void push(lua_State* L, const Vec2& point);
inline void push(lua_State* L, const std::string& text) { lua_pushlstring(L, text.data(), text.size()); }
template <Pointer T> void push(lua_State* L, T object) { ScriptEngine::getInstance()->push(L, static_cast<Ref*>(object)); }
template <class T>
    requires std::is_arithmetic_v<T>
void push(lua_State* L, T number) {
    if constexpr (std::is_same_v<T, bool>) lua_pushboolean(L, number);
    else lua_pushnumber(L, double(number));
}

// The arguments stand from position 2 on.
template <class... A, class F> int run(lua_State* L, F function) {
    return [&]<int... i>(std::integer_sequence<int, i...>) {
        int wrong = 0;
        (void)((fits<A>(L, i + 2) || (wrong = i + 2, false)) && ...);
        if (wrong) return -wrong;
        if constexpr (std::is_void_v<decltype(function(argument<A>(L, i + 2)...))>) {
            function(argument<A>(L, i + 2)...);
            return 0;
        } else {
            push(L, function(argument<A>(L, i + 2)...));
            return 1;
        }
    }(std::make_integer_sequence<int, int(sizeof...(A))>());
}

template <class C, class... A, class F> ScriptCall method(F function) {
    return {.arguments = sizeof...(A), .run = [function](lua_State* L, Ref* object) {
                C* self = dynamic_cast<C*>(object);
                if (!self) return ScriptCall::kWrongSelf;
                return run<A...>(L, [&](auto&&... given) { return std::invoke(function, *self, given...); });
            }};
}

template <class C, class R, class... A> ScriptCall callOf(R (C::*function)(A...)) { return method<C, A...>(function); }
template <class C, class R, class... A> ScriptCall callOf(R (C::*function)(A...) const) { return method<C, A...>(function); }
template <Object C, class R, class... A> ScriptCall callOf(R (*function)(C&, A...)) { return method<C, A...>(function); }
template <class R, class... A> ScriptCall callOf(R (*function)(A...)) {
    return {.arguments = sizeof...(A), .run = [function](lua_State* L, Ref*) { return run<A...>(L, function); }};
}
template <class F>
    requires std::is_class_v<F>
ScriptCall callOf(F lambda) {
    return callOf(+lambda);
}

}  // namespace binder

struct ScriptRow : ScriptCall {
    template <class F> ScriptRow(const char* called, F function, std::vector<ScriptValue> leftOff = {}, int more = 0)
        : ScriptCall(binder::callOf(function)) {
        name = called;
        defaults = std::move(leftOff);
        ignored = more;
    }
};

// `T` void: a class without objects.
template <class T> void bindClass(ScriptEngine& scripts, ScriptClass type, std::initializer_list<ScriptRow> rows) {
    if constexpr (!std::is_void_v<T>) type.has = [](Ref* object) { return dynamic_cast<T*>(object) != nullptr; };
    scripts.define(type, {rows.begin(), rows.end()});
}
