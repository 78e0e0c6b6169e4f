#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char scientistNews[] = "msg_crazy_scientist_news";  // he comes, stays or goes
constexpr char repayCame[] = "repay.info.init";
}
