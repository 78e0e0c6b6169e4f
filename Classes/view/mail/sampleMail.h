#pragma once
// A window of the newest mail of a type, for rows of windows under test.

class MailInfo;
class PopupBaseView;

using MailWindowMaker = PopupBaseView* (*)(MailInfo&);              // null: that mail needs another window
PopupBaseView* openNewestMail(int mailType, MailWindowMaker make);  // null: there is none

template <int kMailType, MailWindowMaker make> PopupBaseView* openSampleMail() { return openNewestMail(kMailType, make); }
