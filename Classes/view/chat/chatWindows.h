#pragma once
// What the sources of this folder share.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "chat.h"
#include "controller/chat/ChatController.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/data.h"
#include "view/kit/kit.h"

inline LordFace faceOf(const ChatInfo& line) {
    // As in the mailbox.
    const std::string picture = line.senderUid == kSystemSender ? "mail_pic_flag_2" : line.senderPic;
    return {line.senderUid, line.senderName, line.asn, picture, line.senderPicVer};
}

// What a kind of line looks like, and what its button does. The Java module's choices lead to the same.
struct ChatPostLook {
    int post;
    enum Bubble { speech, horn, share } bubble;
    const char* buttonKey = nullptr;  // without one there is no button
    void (*open)(ChatInfo& line) = nullptr;
    bool (*isOpen)(const ChatInfo& line) = nullptr;  // null: always
};
const ChatPostLook& lookOf(const ChatInfo& line);

PopupBaseView* openLanguageList();  // of all that moderators may speak
