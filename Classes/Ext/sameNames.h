#pragma once
// Rows of a table for members that it calls by their own names: `SAME_NAMES(ChatInfo, type, vip)` is
// `{"type", &ChatInfo::type}, {"vip", &ChatInfo::vip}`.
// A macro can't call itself, so each scan of its result takes one more name: enough for 80.
// clang-format off
#define SAME_NAMES(Class, ...) SAME_SCAN(SAME_EACH(Class, __VA_ARGS__))
#define SAME_EACH(Class, name, ...) {#name, &Class::name} __VA_OPT__(, SAME_AGAIN SAME_PARENS (Class, __VA_ARGS__))
#define SAME_AGAIN() SAME_EACH
#define SAME_PARENS ()
#define SAME_SCAN(...) SAME_SCAN16(SAME_SCAN16(SAME_SCAN16(SAME_SCAN16(__VA_ARGS__))))
#define SAME_SCAN16(...) SAME_SCAN4(SAME_SCAN4(SAME_SCAN4(SAME_SCAN4(__VA_ARGS__))))
#define SAME_SCAN4(...) SAME_SCAN1(SAME_SCAN1(SAME_SCAN1(SAME_SCAN1(__VA_ARGS__))))
#define SAME_SCAN1(...) __VA_ARGS__
// clang-format on
