#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char artPacksCame[] = "msg.dynamic.download.finish";
constexpr char supportPacksCame[] = "msg.dynamic_FD.download.finish";
}
