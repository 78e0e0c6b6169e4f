#pragma once
// Views that the phone lays over the picture. Elsewhere a video has ended and a page has failed at once, on the next frame.
#include "engine/scene/node.h"

// What the phone's part does; without one, the above.
class HostViews {
public:
    virtual ~HostViews() = default;
    virtual bool playVideo(VideoPlayer* player, const std::string& file, Rect pixels) = 0;
    virtual void stopVideo(VideoPlayer* player) = 0;
    virtual bool loadPage(WebView* view, const std::string& address, Rect pixels) = 0;
    virtual void closePage(WebView* view) = 0;
    virtual void placePage(WebView* view, Rect pixels, bool visible) = 0;
    static void set(HostViews* views);  // not owned; null: none
};

class VideoPlayer : public Node {
public:
    enum class EventType { playing, paused, stopped, completed };
    static VideoPlayer* create() { return createNode<VideoPlayer>(); }
    ~VideoPlayer() override;
    void setFileName(const std::string& file) { m_file = file; }
    void play();
    void stop();
    void addEventListener(std::function<void(Ref*, EventType)> listener) { m_listener = std::move(listener); }
    void happened(EventType event);  // from the host

private:
    std::string m_file;
    std::function<void(Ref*, EventType)> m_listener;
    bool m_playing = false;
};

class WebView : public Node {
public:
    static WebView* create() { return createNode<WebView>(); }
    ~WebView() override;
    void loadURL(const std::string& address);
    void reload() { loadURL(m_address); }
    void setVisible(bool visible) override;
    std::function<bool(WebView*, const std::string& address)> onShouldStartLoading;  // false: the page isn't loaded
    std::function<void(WebView*, const std::string& address)> onDidFinishLoading, onDidFailLoading;

private:
    std::string m_address;
    bool m_open = false;
};
