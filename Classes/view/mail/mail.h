#pragma once
// The ways into the mail. A stored mail opens by `mails().openMailReadPop(uid)`, the conversation with a lord by
// `mails().openMailDialogViewFirst(name, uid)`. A type has its folder in mailTypes.cpp, its picture and contents in mailContents.cpp, and
// its window as a row of `addMailWindows`; without one it opens the reader.
#include <string>

void openMailbox();  // the Java module's, where that shows the mails
void openMailWriter(const std::string& toName = "");
void openGiftWriter(const std::string& toName = "", int itemId = -1);
