#pragma once
// Which window shows a type of mail. Features add the rows of theirs; a type without one opens the reader.
#include <span>

class MailInfo;
class PopupBaseView;

struct MailWindowRow {
    int type;
    PopupBaseView* (*create)(MailInfo& mail);  // null: this one is for the reader after all
};
constexpr int kAnyMailType = -1, kAnyConversation = -2;  // the rows of the reader, and of the window with the bubbles
void addMailWindows(std::span<const MailWindowRow> rows);
