/*
 * Brings a picture from a web address to the screen: the request goes to the shared file cache,
 * the file is decoded on a worker thread, and the frame made from its texture goes to a callback.
 * The entry methods differ in that callback, which either changes a sprite in place or puts a
 * newly built node into a parent. A new request first cancels the one before, and a request number
 * lets late results be recognised and dropped. Targets are held weakly, so a picture that arrives
 * after they are gone is shown nowhere.
 */
#include "HFHeadImgNode.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCThreadManager.h"
#include "Ext/utils/uiUtils.h"
#include "WebImages.h"
#include "engine/host/files.h"
#include "engine/scene/render_texture.h"
#include "records/core/PlayerInfo.h"
#include "records/data.h"

namespace {
SpriteFrame* frameOf(Texture* texture) { return SpriteFrame::createWithTexture(texture, {{}, texture->getContentSize()}); }

void showIn(Sprite* sprite, SpriteFrame* frame, float width) {
    if (!sprite) return;
    // The frame goes first because the scale is worked out from the size it gives the sprite: a
    // picture 180 wide for a width of 90 gets scale 0.5.
    sprite->setSpriteFrame(frame);
    sprite->setScale(width / sprite->getContentSize().width);
}

Sprite* sized(SpriteFrame* frame, float scale, float size) {
    Sprite* sprite = Sprite::createWithSpriteFrame(frame);
    if (size > 0) CCCommonUtils::setSpriteMaxSize(sprite, int(size));
    else sprite->setScale(scale);
    return sprite;
}

Sprite* centred(Sprite* sprite, Size room, BlendFunc blend = kBlendNormal) {
    sprite->setPosition(Vec2(room) / 2);
    sprite->setBlendFunc(blend);
    return sprite;
}

// A disc out of its middle, whatever its shape.
Node* roundPicture(SpriteFrame* frame, float scale, float size) {
    Sprite* picture = Sprite::createWithSpriteFrame(frame);
    const float shorter = std::min(picture->getContentSize().width, picture->getContentSize().height);
    // With a size, the disc doesn't grow beyond the picture: 200 x 160 with size 100 gives side
    // 100 and scale 100 / 160 = 0.625. With size 0 and scale 0.5 the side is 80. The lower limit
    // of 1 keeps the canvas from having no extent.
    const int side = std::max(1, int(size > 0 ? std::min(size, shorter) : shorter * scale));
    const Size room = Size(1, 1) * float(side);
    picture->setScale(room.height / shorter);
    Sprite* mask = CCLoadSprite::createSprite("head_icon_stencil.png");
    mask->setScale(room.height / mask->getContentSize().height);
    auto* canvas = RenderTexture::create(side, side);
    // The order matters: the mask writes its alpha into the canvas, and the picture is then
    // multiplied by the alpha it finds there.
    canvas->draw(centred(mask, room, {kOne, kZero}));
    canvas->draw(centred(picture, room, {kDestinationAlpha, kZero}));
    return canvas;
}

void putInto(Node* parent, Node* picture, bool clearParent) {
    if (!parent) return;
    if (clearParent) parent->removeAllChildren();
    parent->addChild(picture);
}
}

void HFHeadImgNode::initHeadImg(Sprite* sprite, float scale) {
    cancel();
    m_sprite = sprite;
    m_pictureScale = scale;
    sprite->setScale(scale);
    sprite->setSpriteFrame(CCLoadSprite::loadResource(m_icon));
}

void HFHeadImgNode::initHeadImgUrl(Sprite* sprite, const std::string& url, float scale) {
    cancel();
    m_sprite = sprite;
    m_pictureScale = scale;
    load(url, [this](SpriteFrame* frame) { showIn(m_sprite.get(), frame, 90 * m_pictureScale); });
}

void HFHeadImgNode::initHeadImgUrl(Sprite* sprite, const PlayerInfo* player, float scale) {
    m_icon = player->getPic();
    if (player->isUseCustomPic()) initHeadImgUrl(sprite, player->getCustomPicUrl(), sprite->getScaleX());
    else initHeadImg(sprite, scale);
}

bool HFHeadImgNode::initHeadImgUrl2(Node* parent, const std::string& url, float scale, float size, bool clearParent, Vec2 position,
                                    bool circle) {
    return load(url, [=, parent = WeakObject<Node>(parent)](SpriteFrame* frame) {
        Node* picture = circle ? roundPicture(frame, scale, size) : sized(frame, scale, size);
        if (!circle) picture->setPosition(position);
        putInto(parent.get(), picture, clearParent);
    });
}

bool HFHeadImgNode::initHeadImgUrl3(Node* parent, const std::string& url, float scale, float size, bool clearParent, Vec2 position,
                                    Size composed, const std::string& underlay, const std::string& cutOut) {
    return load(url, [=, parent = WeakObject<Node>(parent)](SpriteFrame* frame) {
        Sprite* picture = centred(sized(frame, scale, size), composed);
        if (position != Vec2()) picture->setPosition(position);
        auto* canvas = RenderTexture::create(int(composed.width), int(composed.height));
        canvas->draw(centred(CCLoadSprite::createSprite(underlay), composed));
        canvas->draw(picture);
        canvas->draw(centred(CCLoadSprite::createSprite(cutOut), composed, kBlendCut));
        putInto(parent.get(), canvas, clearParent);
    });
}

void HFHeadImgNode::onFBImageLoaded(Ref* path) {
    auto* file = dynamic_cast<String*>(path);
    if (Texture* texture = file ? TextureCache::getInstance().addImage(decodeFile(file->str()), file->str()) : nullptr)
        showIn(m_sprite.get(), frameOf(texture), 50 * 1.7f * m_pictureScale);
    cancel();
}

// --- from the address to the frame

void HFHeadImgNode::cancel() {
    // The waiting callback may be its only holder.
    CCSafeObject<Ref> kept = this;
    // Cancelling at the cache doesn't reach a decode that is already running; the new number makes
    // its result stale.
    ++m_request;
    m_show = nullptr;
    if (!m_url.empty()) HFUrlImageCache::shared()->cancelImageLoad(std::exchange(m_url, ""), this);
}

bool HFHeadImgNode::load(const std::string& url, Show show) {
    // cancel() holds the object only until it returns, and members are still used after it.
    CCSafeObject<Ref> kept = this;
    cancel();
    if (url.empty() || !data().canUploadPictures) return false;
    m_url = url;
    m_show = std::move(show);
    m_retries = 0;
    askCache();
    return true;
}

void HFHeadImgNode::askCache() {
    HFUrlImageCache::shared()->loadImageAsync(m_url, CallFunc::createWithObject(this, &HFHeadImgNode::onFile));
}

void HFHeadImgNode::onFile(Ref* object) {
    auto* file = dynamic_cast<String*>(object);
    if (!file || m_url.empty() || file->str() != HFUrlImageCache::getCachePath(m_url)) return;
    // onDecoded finds the texture by its path, so no pixels are needed.
    if (TextureCache::getInstance().getTextureForKey(file->str())) return onDecoded(file->str(), nullptr);
    CCThreadManager::getInstance()->runInNewThread([self = CCSafeObject<HFHeadImgNode>(this), request = m_request, path = file->str()] {
        // The capture is evaluated here, on the worker, so the slow decoding is over before the
        // main thread gets its turn.
        CCThreadManager::getInstance()->runInMainThread([=, pixels = decodeFile(path)] {
            if (request == self->m_request) self->onDecoded(path, pixels);
        });
    });
}

void HFHeadImgNode::onDecoded(const std::string& path, std::shared_ptr<Pixels> pixels) {
    constexpr int kMostRetries = 6;
    Texture* texture = TextureCache::getInstance().getTextureForKey(path);
    if (!texture && pixels) texture = TextureCache::getInstance().addImage(pixels, path);
    if (!texture) {
        // A file that can't be decoded is deleted first, so that asking again doesn't meet the
        // same one. Up to six repeats follow the first try; a file that can't be removed ends it
        // at once.
        if (FileUtils::remove(path) && m_retries++ < kMostRetries) askCache();
        return;
    }
    // Both members are emptied before the callback runs, so a request started from within it
    // wouldn't be wiped.
    m_url.clear();
    std::exchange(m_show, nullptr)(frameOf(texture));
}
