#include "WebImages.h"
#include "Ext/CCDevice.h"
#include "Ext/CCThreadManager.h"
#include "Ext/ciphers.h"
#include "Ext/utils/uiUtils.h"
#include "engine/base/log.h"
#include "engine/base/weak.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include <sys/stat.h>

static void call(CallFunc* callback, Ref* object) {
    if (!callback) return;
    CCSafeObject<CallFunc> kept = callback;
    callback->setObject(object);
    callback->execute();
}

void HFUrlImage::startLoadImageAsync(const std::string& url, CallFunc* callback) {
    if (url.empty()) {
        logWarn("url cant be null");
        return call(callback, nullptr);
    }
    m_url = url;
    m_state = downloading;
    m_pixels = nullptr;
    m_texture = nullptr;
    m_callback = callback;
    auto request = CCSafeObject<HttpRequest>::adopt(new HttpRequest);
    request->setUrl(url);
    request->setResponseCallback([self = CCSafeObject<HFUrlImage>(this), load = ++m_load](HttpClient*, HttpResponse* response) {
        if (!response->isSucceed() || response->getResponseCode() != 200) return self->finish(load, nullptr);
        CCThreadManager::getInstance()->runInNewThread([self, load, bytes = std::move(response->data)] {
            CCThreadManager::getInstance()->runInMainThread(
                [self, load, pixels = decodePicture(bytes.data(), bytes.size())] { self->finish(load, pixels); });
        });
    });
    HttpClient::getInstance().send(request);
}

void HFUrlImage::finish(int load, std::shared_ptr<Pixels> pixels) {
    if (load != m_load) return;
    if (!pixels) logWarn("no picture from {}", m_url.substr(0, m_url.find('?')));  // a query may hold a token
    m_state = pixels ? decoded : failed;
    m_pixels = std::move(pixels);
    call(std::exchange(m_callback, nullptr), this);
}

Texture* HFUrlImage::getTexture() {
    if (!m_texture && m_pixels) m_texture = Texture::create(m_pixels);
    return m_texture;
}

// --- the files

static HFUrlImageCache* cache;

HFUrlImageCache* HFUrlImageCache::shared() { return cache ? cache : cache = new HFUrlImageCache; }

void HFUrlImageCache::purge() {
    if (cache) std::exchange(cache, nullptr)->release();
}

std::string HFUrlImageCache::getCachePath(const std::string& url) {
    std::string folder = CCDevice::isExternalStoragePermissionAvailable() ? CCDevice::getSDcardPath() : "";
    if (folder.empty()) folder = FileUtils::getInstance().getWritablePath();
    return folder + (folder.ends_with('/') ? "" : "/") + "cache_" + md5Hex(url) + ".png";
}

bool HFUrlImageCache::isCacheExpired(const std::string& path) {
    constexpr int kFreshSeconds = 3 * 86400;
    struct stat file;
    return lstat(path.c_str(), &file) != 0 || std::time(nullptr) - file.st_mtime > kFreshSeconds;
}

bool HFUrlImageCache::isHeadImgExist(const std::string& path) { return FileUtils::exists(path); }

String* HFUrlImageCache::initWithCache(const std::string& url) {
    const std::string path = getCachePath(url);
    return isCacheExpired(path) ? nullptr : String::create(path);
}

HFUrlImage* HFUrlImageCache::getLoader(const std::string& url) const {
    auto entry = m_waiting.find(url);
    return entry == m_waiting.end() ? nullptr : entry->second.loader.get();
}

void HFUrlImageCache::loadImageAsync(const std::string& url, CallFunc* callback) {
    if (!callback) return logWarn("loadImageAsync callback is null");
    if (url.empty()) return call(callback, nullptr);
    if (String* path = initWithCache(url)) return call(callback, path);
    downHeadImage(url);
    m_waiting[url].callbacks.emplace_back(callback);
}

void HFUrlImageCache::downHeadImage(const std::string& url) {
    if (url.empty() || getLoader(url)) return;
    HFUrlImage* loader = m_waiting[url].loader = HFUrlImage::create();
    loader->startLoadImageAsync(url, CallFunc::createWithObject([self = WeakObject<HFUrlImageCache>(this)](Ref* image) {
                                    if (self) self->store(static_cast<HFUrlImage*>(image));
                                }));
}

void HFUrlImageCache::cancelImageLoad(const std::string& url, const Ref* target) {
    auto entry = m_waiting.find(url);
    if (entry == m_waiting.end()) return;
    auto& callbacks = entry->second.callbacks;
    auto first = std::ranges::find_if(callbacks, [target](auto& callback) { return callback->getTarget() == target; });
    if (first != callbacks.end()) callbacks.erase(first);
}

void HFUrlImageCache::store(HFUrlImage* image) {
    const std::string& url = image->getImageUrl();
    if (!image->getPixels()) return answer(url, "");
    CCThreadManager::getInstance()->runInNewThread(
        [self = WeakObject<HFUrlImageCache>(this), url, path = getCachePath(url), pixels = image->getPixels()] {
            Bytes png;
            const bool stored = encodePng(*pixels, png) && FileUtils::write(path, png.data(), png.size());
            if (!stored) logWarn("can't write {}", path);
            CCThreadManager::getInstance()->runInMainThread([=] {
                if (self) self->answer(url, stored ? path : "");
            });
        });
}

// Taken out first: a callback may ask for the same address again.
void HFUrlImageCache::answer(const std::string& url, const std::string& path) {
    if (auto waiting = m_waiting.extract(url))
        for (auto& callback : waiting.mapped().callbacks) call(callback, path.empty() ? nullptr : String::create(path));
}

// --- the sprite

void LoadWebImg::setLoadURL(const std::string& url) {
    m_image->startLoadImageAsync(url, CallFunc::create([self = WeakObject<LoadWebImg>(this)] {
                                     Texture* texture = self ? self->m_image->getTexture() : nullptr;
                                     if (!texture) return;
                                     self->setSpriteFrame(SpriteFrame::createWithTexture(texture, {{}, texture->getContentSize()}));
                                     CCCommonUtils::setSpriteScaleSize(self.get(), int(self->m_width), self->m_width != 0);
                                 }));
}
