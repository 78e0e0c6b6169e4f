#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char scienceFinished[] = "_science_research_finish";  // Integer: the science that has a new level
constexpr char sciencesChanged[] = "msg_science_cell_state";    // one began, stopped, or waits for the server
constexpr char sciencesCame[] = "msg.science.data.refresh";     // all states came anew
constexpr char scienceClosed[] = "_science_close";
}
