#pragma once
// The ways into the mail. A stored mail opens by `mails().openMailReadPop(uid)`, the conversation with a lord by
// `mails().openMailDialogViewFirst(name, uid)`.
#include <string>

void openMailbox();  // the Java module's, where that shows the mails
void openMailWriter(const std::string& toName = "");
void openAllianceMailWriter();  // to all members
void openGiftWriter(const std::string& toName = "", int itemId = -1);

std::string languageInWords(const std::string& code);  // "French" for "fr", as translated lines tell it; an unknown code as it is
