#pragma once
// The mail's windows, for each other.
#include <string>

class MailInfo;
class Node;
class PopupBaseView;

PopupBaseView* makeMailList();
PopupBaseView* makeMailFolder(int folder);
PopupBaseView* makeMailReader(MailInfo& mail);
PopupBaseView* makeAnnouncement(MailInfo& mail);
PopupBaseView* makeGiftReader(MailInfo& mail);
PopupBaseView* makeConversation(MailInfo& mail);
PopupBaseView* makeMailWriter(const std::string& toName, const std::string& allianceId = "", const std::string& thanksUid = "");
PopupBaseView* makeGiftWriter(const std::string& toName, int itemId);
PopupBaseView* makeGiftPicker();
Node* makeAllianceMailCell(MailInfo& mail);  // for the reader's column; null: the mail has none

void showMailPicture(Node* holder, const MailInfo& mail, float size);  // its kind's, or its sender's
std::string resizeString(const std::string& text, int width);          // one line, cut with "..."; a Chinese character counts twice
