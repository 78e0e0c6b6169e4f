#pragma once
// Pictures from the web. They are decoded and stored in the background; every callback comes on the main thread.
#include "engine/base/values.h"
#include "engine/scene/sprite.h"

class HFUrlImage : public Ref {
public:
    enum State { idle, downloading, decoded, failed };
    static HFUrlImage* create() { return autoreleased(new HFUrlImage); }
    void startLoadImageAsync(const std::string& url,
                             CallFunc* callback);  // it gets this image, decoded or failed; an earlier load is forgotten
    const std::string& getImageUrl() const { return m_url; }
    const std::shared_ptr<Pixels>& getPixels() const { return m_pixels; }  // null until decoded
    Texture* getTexture();                                                 // likewise

    // --- for features to come; nobody uses these yet
    State getImageLoadStat() const { return m_state; }

private:
    void finish(int load, std::shared_ptr<Pixels> pixels);
    std::string m_url;
    State m_state = idle;
    int m_load = 0;
    std::shared_ptr<Pixels> m_pixels;
    CCSafeObject<Texture> m_texture;
    CCSafeObject<CallFunc> m_callback;
};

// Keeps them as files for three days. All who ask for an address meanwhile wait for one download.
class HFUrlImageCache : public Ref {
public:
    static HFUrlImageCache* shared();
    static void purge();
    static std::string getCachePath(const std::string& url);
    static bool isCacheExpired(const std::string& path);  // or missing

    static String* initWithCache(const std::string& url);  // the path of its file; null unless that is fresh
    HFUrlImage* getLoader(const std::string& url) const;   // null unless it is on its way

    // The callback gets the file's path as a String, or null; at once when the file is fresh or the address empty.
    void loadImageAsync(const std::string& url, CallFunc* callback);
    void downHeadImage(const std::string& url);                       // for later
    void cancelImageLoad(const std::string& url, const Ref* target);  // its first callback; the download goes on

    // --- for features to come; nobody uses these yet
    static bool isHeadImgExist(const std::string& path);

private:
    void store(HFUrlImage* image);
    void answer(const std::string& url, const std::string& path);
    struct Download {
        CCSafeObject<HFUrlImage> loader;
        std::vector<CCSafeObject<CallFunc>> callbacks;
    };
    std::map<std::string, Download> m_waiting;  // by address
};

// Shows one, without the files.
class LoadWebImg : public Sprite {
public:
    static LoadWebImg* create() { return createNode<LoadWebImg>(); }
    void setLoadURL(const std::string& url);
    void setWidth(float side) { m_width = side; }  // of the square that it is fitted into; 0: as it comes

    // --- for features to come; nobody uses these yet
    float getWidth() const { return m_width; }

private:
    CCSafeObject<HFUrlImage> m_image = HFUrlImage::create();
    float m_width = 0;
};
