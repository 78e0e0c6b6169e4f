#include "UpdateAnnouncePopUpView.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/utils/timeUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/core/GameController.h"
#include "engine/host/settings.h"
#include "engine/ui/scroll_view.h"
#include "records/GlobalData.h"

struct RowStyle {
    Color3B color;
    float fontSize, numberX, textX, spacing;
};
constexpr RowStyle rowStyles[] = {
    // by level; the first is for any other
    {kBoneColor, 24, 0, 0, 0},
    {{225, 222, 194}, 30, 0, 30, 24},
    {{255, 242, 136}, 26, 50, 100, 20},
    {{239, 202, 136}, 24, 100, 160, 16},
    {{239, 202, 136}, 24, 0, 0, 0},
};

void UpdateAnnouncePopUpView::showUpdateAnnounce() {
    const GlobalData& data = *GlobalData::shared();
    if (isInTutorial()) return;
    UserDefault& settings = UserDefault::getInstance();
    const std::string today = CCCommonUtils::timeStampToYMD(data.getTimeStamp()),
                      before = settings.getStringForKey("firstOpenAfterUpdate1");
    const bool isDue =
        data.serverVersion == data.versionName ? !before.empty() && before != data.versionName : settings.getStringForKey("Time") != today;
    if (isDue) settings.setStringForKey("Time", today);
    settings.setStringForKey("firstOpenAfterUpdate1", data.versionName);
    settings.flush();
    if (isDue) openDialog(create());
}

void UpdateAnnouncePopUpView::bindLayout(const Layout& layout) {
    using W = UpdateAnnouncePopUpView;
    BIND_MEMBERS(m_container, m_title, m_updateBtn, m_updateText, onUpdateBtnClick);
    static constexpr Binding<W> table[] = {
        {"onCloseClick", &W::closeSelf},
    };
    layout.bind(*this, table);
}

bool UpdateAnnouncePopUpView::init() {
    if (!load("UpdateAnnounceView")) return false;
    const GlobalData& data = *GlobalData::shared();
    m_title->setString(lang("102996") + " " + data.serverVersion);  // it covers the HUD's title bar
    std::string versions = lang("102997", data.versionName);
    if (data.serverVersion != data.versionName) {
        versions += ", " + lang("102998", data.serverVersion);
    } else {
        m_updateBtn->setVisible(false);
        m_updateText->setAnchorPoint(kAnchorMiddle);
        m_updateText->setPositionX(0);
    }
    m_updateText->setString(versions);
    CCCommonUtils::setButtonTitle(m_updateBtn, lang("102999"));
    setContent();
    return true;
}

void UpdateAnnouncePopUpView::setContent() {
    const Size area = m_container->getContentSize();
    Node* rows = Node::create();  // they hang from its origin
    float height = 0;
    const auto addLabelVQ = [&](const RowStyle& style, const std::string& text, float x, float width) {
        CCLabelVQ* label = CCLabelVQ::create(text, style.fontSize, {width, 0});
        label->setColor(style.color);
        label->setAnchorPoint({0, 1});
        label->setPosition(x, -height);
        rows->addChild(label);
        return label->getContentSize();
    };
    std::vector<int> counters;
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("upgradeNotice")) {
        const auto* record = dynamic_cast<const Dictionary*>(entry);
        if (!record) continue;
        const int level = record->getInt("title_lv");
        const RowStyle& style = rowStyles[level >= 1 && level <= 4 ? level : 0];
        float x = style.textX;
        if (level >= 1 && level <= 3) {
            counters.resize(level);
            ++counters.back();
            x = std::max(x, style.numberX + addLabelVQ(style, fmt::format("{}.", fmt::join(counters, ".")), style.numberX, 0).width + 4);
        }
        height += std::floor(addLabelVQ(style, lang(record->getString("content")), x, area.width - x).height) + style.spacing;
    }
    ScrollView* scrollView = ScrollView::create(area);
    scrollView->setDirection(ScrollView::vertical);
    rows->setPositionY(height);
    scrollView->addChild(rows);
    scrollView->setContentSize({area.width, height});
    scrollView->setContentOffset({0, area.height - height});
    m_container->addChild(scrollView);
}

void UpdateAnnouncePopUpView::onUpdateBtnClick() { game().updateVersion(); }
