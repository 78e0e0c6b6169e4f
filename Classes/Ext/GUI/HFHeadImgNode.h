#pragma once
// Brings a player's own picture from the web into a sprite or a node. Until it is there, and when it doesn't come, what is shown stays.
// Keep one for each place: a new request cancels the one before, so a cell that is used again never shows the wrong player.
#include "engine/base/weak.h"
#include "engine/scene/sprite.h"

class PlayerInfo;

class HFHeadImgNode : public Node {
public:
    static HFHeadImgNode* create() { return createNode<HFHeadImgNode>(); }

    void initHeadImg(Sprite* sprite, float scale);                             // the packaged icon
    void initHeadImgUrl(Sprite* sprite, const std::string& url, float scale);  // 90 points wide at scale 1
    void initHeadImgUrl(Sprite* sprite, const PlayerInfo* player, float scale);
    // A new sprite in the parent: at most `size` large, with size 0 scaled. False: no address, or such pictures are switched off.
    bool initHeadImgUrl2(Node* parent, const std::string& url, float scale = 1, float size = 0, bool clearParent = true, Vec2 position = {},
                         bool circle = false);
    // The same on an underlay, in a picture of the composed size; it is wiped out wherever the cut-out is opaque.
    bool initHeadImgUrl3(Node* parent, const std::string& url, float scale, float size, bool clearParent, Vec2 position, Size composed,
                         const std::string& underlay, const std::string& cutOut);

    // --- for features to come; nobody uses these yet
    void showHeadImg() { cancel(); }  // what is shown stays
    void onFBImageLoaded(Ref* path);  // a friend's picture, from a file, into the last sprite

private:
    using Show = std::function<void(SpriteFrame*)>;
    bool load(const std::string& url, Show show);
    void cancel();
    void askCache();
    void onFile(Ref* path);
    void onDecoded(const std::string& path, std::shared_ptr<Pixels> pixels);

    std::string m_url, m_icon = "no_iconFlag.png";  // the address is empty while nothing is on its way
    Show m_show;
    WeakObject<Sprite> m_sprite;
    float m_pictureScale = 0;
    int m_request = 0, m_retries = 0;
};
