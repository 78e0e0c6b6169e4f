#pragma once
// A lord's picture in its frame: the one that he chose, and over it his own photo as soon as that has come.
//     PlayerHead::in(m_headNode, LordFace::from(entry), 78);
//     m_nameLabel->setString(LordFace::from(entry).nameWithTag());
#include "engine/base/values.h"
#include "engine/scene/node.h"
#include "records/alliance/nameWithTag.h"

class PlayerInfo;

struct LordFace {
    std::string uid = {}, name = {}, tag = {};
    std::string pic = {};  // with or without ".png"; empty or "0": the usual one
    int picVer = 0;        // of his own photo

    static LordFace from(const Dictionary& entry);  // "uid", "name", "abbr" (or "asn"), "pic", "picVer"
    static LordFace of(const PlayerInfo& player);
    static LordFace own();
    std::string nameWithTag() const { return ::nameWithTag(name, tag); }
    std::string picture() const;  // the frame's name
};

struct HeadLook {
    bool framed = true;
    bool named = false;                 // name and tag below it
    std::function<void()> tapped = {};  // to his profile, mostly
};

class PlayerHead : public Node {
public:
    // In the holder's middle, in place of the head that it has: a row that is used again never gets the photo of the lord before.
    static PlayerHead* in(Node* holder, const LordFace& lord, float size, const HeadLook& look = {});
};
