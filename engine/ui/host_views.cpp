#include "host_views.h"
#include "engine/host/threads.h"
#include "engine/scene/director.h"

static HostViews* hostViews;
void HostViews::set(HostViews* views) { hostViews = views; }

static Rect pixelsOf(const Node* node) {
    Director* director = Director::getInstance();
    Vec2 topLeft = director->toDevice(node->convertToWorldSpace({0, node->getContentSize().height}));
    return {topLeft, node->getContentSize() * director->getScale()};
}

VideoPlayer::~VideoPlayer() {
    if (m_playing && hostViews) hostViews->stopVideo(this);
}

void VideoPlayer::play() {
    m_playing = true;
    if (hostViews && hostViews->playVideo(this, m_file, pixelsOf(this))) return;
    runOnMainThread([self = CCSafeObject<VideoPlayer>(this)] { self->happened(EventType::completed); });
}

void VideoPlayer::stop() {
    if (!m_playing) return;
    if (hostViews) hostViews->stopVideo(this);
    happened(EventType::stopped);
}

void VideoPlayer::happened(EventType event) {
    if (!m_playing) return;
    CCSafeObject<VideoPlayer> self(this);
    m_playing = event == EventType::playing || event == EventType::paused;
    if (auto listener = m_listener) listener(this, event);
}

WebView::~WebView() {
    if (m_open && hostViews) hostViews->closePage(this);
}

void WebView::loadURL(const std::string& address) {
    if (onShouldStartLoading && !onShouldStartLoading(this, address)) return;
    m_address = address;
    m_open = hostViews && hostViews->loadPage(this, address, pixelsOf(this));
    if (m_open) return;
    runOnMainThread([self = CCSafeObject<WebView>(this), address] {
        if (auto failed = self->onDidFailLoading) failed(self, address);
    });
}

void WebView::setVisible(bool visible) {
    Node::setVisible(visible);
    if (m_open && hostViews) hostViews->placePage(this, pixelsOf(this), visible);
}
