#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char toolsChanged[] = "msg.tool.change";         // how many the player has
constexpr char toolUseEnded[] = "msg_refreash_tool_data";  // a use or a fusing has ended; Integer: the item used
constexpr char toolRefused[] = "msg_remove_tool_wait";     // whoever waits for a use or a purchase goes on
constexpr char toolUseSent[] = "addWaitInterface";         // CommandBase: the request to wait for
constexpr char newTools[] = "msg.has.new.good";
constexpr char toolsComposed[] = "qj.msg_tool_fuse";  // Integer: how many
constexpr char chestClosed[] = "chest_use_view_closed";
constexpr char statesChanged[] = "msg.item.status.time.change";  // Integer: the kind that has; ToolInfo::kSkin: any, or another bonus
}
