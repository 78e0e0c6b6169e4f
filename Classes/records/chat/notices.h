#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char chatChanged[] = "chat_update";
constexpr char chatLatest[] = "chat.latest";    // Integer: the channel
constexpr char chatChannel[] = "chat.channel";  // Integer: the one that the module shows
constexpr char allianceSpoke[] = "chat.alliance.spoke";
constexpr char openChannel[] = "chat.open";  // Integer: the channel
constexpr char chatBanChanged[] = "chat_ban";
constexpr char shieldedChanged[] = "refreshShieldPanel";
constexpr char backFromChat[] = "MSG_ReturnFrom_ChatOrMail";
constexpr char redPacketOpened[] = "HongBaoGetView_get";
}
