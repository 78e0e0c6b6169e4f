/*
 * Copies lines into the flat form that the Java chat module takes. One `create` serves chat lines,
 * the other serves lines of mail conversations and rooms, where the sender may have to be taken
 * from the player, the line or the mail. Both copy the values at the time of the call, so a later
 * change to the source doesn't reach the entry.
 */
#include "ChatMailInfo.h"
#include "ChatInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/textUtils.h"
#include "records/data.h"
#include "records/equipment/EquipmentInfo.h"
#include "records/mail/MailInfo.h"

ChatMailInfo* ChatMailInfo::create(const ChatInfo& line, bool isNew) {
    auto* entry = autoreleased(new ChatMailInfo());
    entry->isNewMsg = isNew;
    entry->isSelfMsg = line.isOwn();
    // A type other than these two gives -1, no channel.
    entry->channelType = line.type == chatChannel::country ? 0 : line.type == chatChannel::alliance ? 1 : -1;
    entry->msg = line.msg;
    entry->translateMsg = line.translationMsg;
    entry->originalLang = line.originalLang;
    entry->createTime = line.time;
    entry->sendLocalTime = line.sendLocalTime;
    entry->uid = line.senderUid;
    entry->name = line.senderName;
    entry->asn = line.asn;
    entry->gmod = line.gmFlag;
    entry->vip = line.vip > 0 ? lang("103001", line.vip) : "";
    // Both an empty picture and "0" mean none, and get the default one.
    entry->headPic = line.senderPic.empty() || line.senderPic == "0" ? "g044" : line.senderPic;
    entry->headPicVer = line.senderPicVer;
    entry->post = line.post;
    entry->attachmentId = line.attachmentId();
    entry->sequenceId = line.seqId;
    entry->lastUpdateTime = line.lastUpdateTime;
    // Told by its colour, from 0, and its name.
    if (line.post == chatPost::equipment) {
        const QJEquipmentPartsInfo piece(LocalController::shared()->getObjectByKey(std::to_string(line.equipId)));
        // Replaces the text: colour 3 and the name Helm give "2|Helm". With colour 0 the line's
        // own text stays.
        if (piece.color > 0) entry->msg = std::to_string(piece.color - 1) + "|" + piece.name;
    }
    return entry;
}

ChatMailInfo* ChatMailInfo::create(const MailInfo& mail, const MailDialogInfo& line, bool isNew, int channelType) {
    auto* entry = autoreleased(new ChatMailInfo());
    const bool ofRoom = line.type == mailType::room, ofModerator = mailType::isModLine(line.type);
    // Asked before the room, so the player's own lines show his present name and picture in rooms
    // too.
    entry->isSelfMsg = line.isOwn();
    if (entry->isSelfMsg) {
        entry->uid = player().uid;
        entry->name = player().name;
        entry->gmod = player().gmFlag;
        entry->headPic = player().pic;
        entry->headPicVer = player().picVer;
    } else if (ofRoom) {
        // A room has many senders, so each line brings its own. In the last branch the sender is
        // the one that the mail names.
        entry->uid = line.fromUid;
        entry->name = line.fromName;
        entry->headPic = line.pic;
        entry->headPicVer = line.picVer;
    } else {
        entry->uid = mail.fromUid;
        entry->name = mail.fromName;
        entry->headPic = mail.pic;
        entry->headPicVer = mail.picVer;
    }
    entry->mailId = ofRoom ? "" : line.uid;
    // A room is known by its id and its lines get no mailId. A conversation is known by the other
    // player's uid, with "@mod" added for a moderator's: "42" becomes "42@mod", which keeps the
    // two apart.
    entry->mailName = ofRoom ? mail.chatRoomId : mail.fromUid + (ofModerator ? "@mod" : "");
    entry->title = mail.senderName;
    entry->isNewMsg = isNew;
    entry->channelType = channelType;
    entry->msg = line.contents;
    entry->translateMsg = line.translationMsg;
    entry->originalLang = line.originalLang;
    // The moderator's kind goes first, so such a line is 200 even if its tipFlag is 1.
    entry->post = ofModerator ? 200 : line.tipFlag == 1 ? 100 : 0;
    entry->createTime = line.createTime;
    entry->sendLocalTime = line.sendLocalTime;
    entry->sequenceId = line.seqId;
    entry->lastUpdateTime = line.lastUpdateTime;
    return entry;
}
