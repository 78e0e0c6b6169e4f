#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char mailsAdded[] = "mailListAdd";  // Integer: the kind, or how many
constexpr char mailsChanged[] = "mailListChange";
constexpr char mailsDeleted[] = "mailListDelete";
constexpr char savedMailsChanged[] = "mailsaveListChange";
constexpr char monsterReportsChanged[] = "mailMonster_List_Change";
constexpr char conversationChanged[] = "mailPerson_Chat_Change";
constexpr char mailRead[] = "mailContentRead";
constexpr char mailSent[] = "mail_send_success";
constexpr char roomMessageChanged[] = "mail.room.msg.change";  // String: "push" or "translate"
constexpr char mailEditing[] = "mail_edit_msg";                // Integer: 1 on, 0 off
constexpr char mailSelectionChanged[] = "mail_del_msg";
constexpr char mailCellsClosed[] = "mailListdeleterecover";
constexpr char giftReceiverChosen[] = "msg.mail.gift.player.choose";
}
