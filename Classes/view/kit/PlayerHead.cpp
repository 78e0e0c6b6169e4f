#include "PlayerHead.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/utils/pictureUtils.h"
#include "TapArea.h"
#include "parts.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"

LordFace LordFace::from(const Dictionary& entry) {
    return {entry.getString("uid"),
            entry.getString("name"),
            entry.getString(entry.has("abbr") ? "abbr" : "asn"),
            entry.getString("pic"),
            entry.getInt("picVer")};
}

LordFace LordFace::of(const PlayerInfo& player) {
    return {player.uid, player.name, player.isInAlliance() ? player.allianceInfo->abbr : "", player.pic, player.picVer};
}

LordFace LordFace::own() { return of(player()); }

std::string LordFace::picture() const {
    const std::string stem = pic.substr(0, pic.find(".png"));
    return (stem.empty() || stem == "0" ? "g044" : stem) + ".png";
}

PlayerHead* PlayerHead::in(Node* holder, const LordFace& lord, float size, const HeadLook& look) {
    auto* head = createNode<PlayerHead>();
    const Rect box(Vec2(size, size) / -2, {size, size});
    const float inner = look.framed ? size - 6 : size;
    Node* picture = Node::create();
    head->addChild(picture);
    icon(picture, CCLoadSprite::getSF(lord.picture()) ? lord.picture() : LordFace().picture(), inner)->setName("m_picture");
    if (CCCommonUtils::isUseCustomPic(lord.picVer)) {
        auto* photo = HFHeadImgNode::create();
        head->addChild(photo);
        photo->initHeadImgUrl2(picture, CCCommonUtils::getCustomPicUrl(lord.uid, lord.picVer), 1, inner);
    }
    if (look.framed) addPlate(head, "head_frame.png", box);
    if (look.named)
        addText(head, "m_lordName", {0, -size / 2 - 14}, {.font = 20, .anchor = 0.5f, .max = size * 1.7f})->setString(lord.nameWithTag());
    if (look.tapped) TapArea::over(head, box, look.tapped);
    putInMiddle(holder, head, "m_head");
    return head;
}
