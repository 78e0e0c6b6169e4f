#include "web_pages.h"
#include "Ext/javaMethods.h"
#include "billing.h"
#include "engine/base/convert.h"
#include "engine/host/http.h"
#include "engine/host/threads.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/scene.h"
#include "engine/text/label.h"
#include "engine/ui/host_views.h"
#include "view/kit/TapArea.h"

namespace {

constexpr const char* kSheetName = "webPage";

std::string bareText(const std::string& html) {
    std::string text;
    for (size_t at = 0, next; at < html.size(); at = next) {
        next = std::min(html.find('<', at + 1), html.size());
        if (html[at] != '<') {
            text.append(html, at, next - at);
            continue;
        }
        const size_t last = html.compare(at, 7, "<title>") == 0 ? html.find("</title>", at) : at;
        next = std::min(html.find('>', last), html.size() - 1) + 1;
    }
    for (auto [escaped, plain] : {std::pair{"&lt;", "<"}, {"&gt;", ">"}, {"&quot;", "\""}, {"&amp;", "&"}})
        text = replaceAll(text, escaped, plain);
    return text;
}

void showSheet(Node& view, const std::string& text) {
    constexpr float kMargin = 24;
    const Size size = view.getContentSize();
    auto* sheet = LayerColor::create({232, 223, 200, 255}, size.width, size.height);
    Label* label = Label::createWithSystemFont(text, "", 24);
    label->setColor({40, 40, 40});
    label->setDimensions(size.width - 2 * kMargin, size.height - 2 * kMargin);
    label->setPosition(Vec2(size) / 2);
    sheet->addChild(label);
    view.removeAllChildren();
    view.addChild(sheet);
}

void fetchPage(const std::string& address, std::function<void(std::optional<std::string> text)> then) {
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(address);
    request->setResponseCallback([then](HttpClient*, HttpResponse* response) {
        then(response->isSucceed() ? std::optional(bareText(response->getText())) : std::nullopt);
    });
    HttpClient::getInstance().send(request);
}

// --- the engine's views

class DesktopViews : public HostViews {
public:
    bool playVideo(VideoPlayer* video, const std::string& file, Rect) override;
    void stopVideo(VideoPlayer* video) override { video->removeAllChildren(); }
    bool loadPage(WebView* view, const std::string& address, Rect) override;
    void closePage(WebView* view) override { m_open.erase(view); }
    void placePage(WebView*, Rect, bool) override {}  // the sheet is the view's child

private:
    void load(WebView* view, const std::string& address);
    void show(WebView* view);
    void finish(WebView* view, const std::string& address, const std::optional<std::string>& text);
    struct Page {
        std::string address;
        std::optional<BillingAnswer> answer;  // none while the player is asked; a reload asks nothing
    };
    std::map<WebView*, Page> m_open;
} desktopViews;

// No films here: a black card names it, until a tap or for two seconds.
bool DesktopViews::playVideo(VideoPlayer* video, const std::string& file, Rect) {
    const Size size = video->getContentSize();
    auto* card = LayerColor::create({0, 0, 0, 255}, size.width, size.height);
    Label* name = Label::createWithSystemFont(file, "", 24);
    name->setPosition(Vec2(size) / 2);
    card->addChild(name);
    video->addChild(card);
    const auto end = [video, card] {
        card->stopAllActions();
        video->happened(VideoPlayer::EventType::completed);
    };
    TapArea::over(card, end);
    card->runAction(callAfter(2, end));
    return true;
}

bool DesktopViews::loadPage(WebView* view, const std::string& address, Rect) {
    if (address.empty()) return false;
    m_open.try_emplace(view);
    runOnMainThread([=, this] { load(view, address); });
    return true;
}

void DesktopViews::load(WebView* view, const std::string& address) {
    if (!m_open.contains(view)) return;
    Page& page = m_open[view];
    if (page.address == address) {
        if (page.answer) show(view);
        return;
    }
    page = {address};
    if (address.find("/pay?") == address.npos) {
        page.answer = BillingAnswer::buy;
        return show(view);
    }
    askTestPurchase("Web payment", [=, this](BillingAnswer answer) {
        if (!m_open.contains(view) || m_open[view].address != address) return;
        m_open[view].answer = answer;
        show(view);
    });
}

void DesktopViews::show(WebView* view) {
    const Page& page = m_open[view];
    const std::string address = page.address;
    if (page.answer == BillingAnswer::cancel) finish(view, address, "The payment was cancelled.");
    else if (page.answer == BillingAnswer::fail) finish(view, address, std::nullopt);
    else fetchPage(address, [=, this](std::optional<std::string> text) { finish(view, address, text); });
}

void DesktopViews::finish(WebView* view, const std::string& address, const std::optional<std::string>& text) {
    if (!m_open.contains(view) || m_open[view].address != address) return;
    if (text) showSheet(*view, *text);
    if (auto tell = text ? view->onDidFinishLoading : view->onDidFailLoading) tell(view, address);
}

// --- the one page that the Java part lays over the game

Node* javaPage() {
    Node* top = Director::getInstance()->getNotificationNode();
    return top ? top->getChildByName(kSheetName) : nullptr;
}

JavaValue removeJavaPage(const std::vector<JavaValue>&) {
    if (Node* page = javaPage()) page->removeFromParent();
    return {};
}

JavaValue displayJavaPage(const std::vector<JavaValue>& args) {
    removeJavaPage({});
    Director& director = *Director::getInstance();
    const auto pixels = [&](size_t index) { return float(std::get<int>(args.at(index))); };
    Node* page = Node::create();
    page->setName(kSheetName);
    page->setPosition(director.fromDevice({pixels(0), pixels(1) + pixels(3)}));
    page->setContentSize(Size(pixels(2), pixels(3)) * (1 / director.getScale()));
    if (!director.getNotificationNode()) director.setNotificationNode(Node::create());
    director.getNotificationNode()->addChild(page);
    return {};
}

JavaValue loadJavaPage(const std::vector<JavaValue>& args) {
    fetchPage(std::get<std::string>(args.at(0)), [](std::optional<std::string> text) {
        if (Node* page = javaPage()) showSheet(*page, text.value_or("The page could not be loaded."));
    });
    return {};
}

}

void provideWebPages() {
    HostViews::set(&desktopViews);
    for (auto [method, function] : {std::pair{java::activity::displayWebView, &displayJavaPage},
                                    {java::activity::updateURL, loadJavaPage},
                                    {java::activity::removeWebView, removeJavaPage}})
        JavaBridge::getInstance().provide(method.className, method.name, function);
}
