// The scripts' offers and events in the list of all windows, each in a bare frame and with sample data.
#include "Ext/GUI/WindowKit.h"
#include "controller/Features.h"
#include "controller/lua/LuaController.h"
#include "engine/host/files.h"
#include "engine/host/json.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/events/ActivityEventObj.h"
#include "records/lua/scriptTexts.h"
#include "records/payment/StoreInfo.h"
#include "records/payment/notices.h"

constexpr int kTwoDays = 2 * 86400;

namespace {
// Asks for its content again when a package or a pack has come, as the store's windows do.
class ScriptFrame : public PopupBaseView {
public:
    using Fill = void (*)(Node* page);
    static PopupBaseView* open(Fill fill) {
        auto* frame = make<ScriptFrame>(fill);
        openPanel(frame);
        return frame;
    }
    using PopupBaseView::init;
    bool init(Fill fill) {
        if (!prepare()) return false;
        setContentSize(Director::getInstance()->getWinSize());
        addChild(m_page = Node::create());
        m_fill = fill;
        m_observers.on(notice::packagesChanged, [this] { onShown(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("88400060"));
        m_page->removeAllChildren();
        m_fill(m_page);
        if (m_page->getChildrenCount() > 0) return;
        CCLabelVQ* waiting = CCLabelVQ::create(lang("88400001"));
        waiting->setAnchorPoint(kAnchorMiddle);
        waiting->setPosition(Vec2(getContentSize()) / 2);
        m_page->addChild(waiting);
        scheduleOnce([this](float) { onShown(); }, 0.25f, fmt::format("try {}", ++m_tries));  // sooner than the notice comes
    }

private:
    Fill m_fill = nullptr;
    int m_tries = 0;
    Node* m_page = nullptr;
    Observers m_observers{this};
};
}

static GoldExchangeItem sampleOffer(const char* type, const char* picture) {
    GoldExchangeItem offer;
    offer.id = "9001";
    offer.type = type;
    offer.popup_image = picture;
    offer.md5_v3 = Value::parse(FileUtils::getInstance().getString("server/packages/packs.json"))[picture].asString();
    offer.name = "88400061";
    offer.gold_doller = "2400";
    offer.dollar = "4.99";
    offer.percent = "480";
    offer.item = "200200;10|200201;4|200048;20|200101;1";
    offer.end = GlobalData::shared()->getWorldTime() + kTwoDays;
    return offer;
}

static ActivityEventObj* sampleEvent() {
    ActivityEventObj* event = ActivityEventObj::create();
    event->id = "57100";
    event->type = ActivityEventObj::kScripted;
    event->name = lang("88400070");
    event->desc = "88400071";
    event->endTime = GlobalData::shared()->getWorldTime() + kTwoDays;
    return event;
}

static Node* place(Node* page, float x, float y, Node* node = Node::create()) {
    if (!node) return nullptr;
    node->setPosition(x, y);
    page->addChild(node);
    return node;
}

static void fillOffer(Node* page) {
    const GoldExchangeItem offer = sampleOffer("3", "7");
    if (scripting().checkResValid(offer.popup_image, offer.md5_v3, offer.type))
        scripting().showExchangeSale(page, toString(offer), "false", "false", "");
}

static void fillGift(Node* page) {
    const GoldExchangeItem gift = sampleOffer("10", "rand");
    scripting().showGoldRandView(page, toString(gift), scripting().checkResValid(gift.popup_image, gift.md5_v3, gift.type));
}

static void fillEvent(Node* page) {
    if (scripting().checkActLuaValid(sampleEvent())) place(page, 0, 0, scripting().createActivityView(sampleEvent()));
}

// What other windows show in their lists and boxes.
static void fillCells(Node* page) {
    const GoldExchangeItem offer = sampleOffer("3", "7");
    if (!scripting().checkResValid(offer.popup_image, offer.md5_v3, offer.type) || !scripting().checkActLuaValid(sampleEvent())) return;
    scripting().createExchangeAdvCell(place(page, 20, 640), toString(offer), false);
    place(page, 0, 360, scripting().createActivityAdCell(sampleEvent()));
    place(page, 20, 150, scripting().createActivityRwdView(sampleEvent()));
    scripting().createExchangeIcon(place(page, 90, 80), toString(offer));
    scripting().createExchangeRandIcon(place(page, 220, 80), toString(sampleOffer("10", "rand")), false);
    place(page, 480, 80, scripting().createActivityListCellSprite(sampleEvent()));
}

constexpr WindowRow samples[] = {
    {"script.cells", [] { return ScriptFrame::open(fillCells); }},
    {"script.event", [] { return ScriptFrame::open(fillEvent); }},
    {"script.gift", [] { return ScriptFrame::open(fillGift); }},
    {"script.offer", [] { return ScriptFrame::open(fillOffer); }},
};

void registerScriptSamples() { features::add(samples); }
