// Points that a leader gives to members of his alliance, the record of them, and how much less the kills of weaker lords count.
#include "Ext/LocalController.h"
#include "Ext/utils/timeUtils.h"
#include "Ext/utils/written.h"
#include "contestKit.h"
#include "controller/city/FunBuildController.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceRecords.h"

namespace {

class DistributionScoreView : public PopupBaseView {
public:
    static DistributionScoreView* create(const LordFace& member) { return make<DistributionScoreView>(member); }
    using PopupBaseView::init;
    bool init(const LordFace& member) {
        if (!load("DistributionScoreView")) return false;
        m_member = member;
        PlayerHead::in(m_playerIcon, member, 92);
        m_playeName->setString(member.nameWithTag());
        m_picker.make({m_barNode, m_editNode}, [this](int) { showAmount(); });
        m_picker.setRange(0, 0);
        showAmount();
        closeOutside(m_touchNode);
        return true;
    }
    void onShown() override {
        if (auto request = scoreSharing().getPersonalScore(m_member.uid)) request->then(this, [this] { setData(); })->sendAndRelease();
    }

private:
    void setData() {
        const int most = std::max(0, std::min(scoreSharing().pAssign, scoreSharing().tRemain));
        m_popUpTips->setString(lang("79000224", written::count(most)));
        m_picker.setRange(0, most);
        showAmount();
    }
    void showAmount() { m_allotBtn->setEnabled(m_picker.amount() > 0); }
    void onAddClick() { m_picker.add(1); }
    void onSubClick() { m_picker.add(-1); }
    void onClickAllotBtn() {
        askText(lang("79000225", written::count(m_picker.amount()), m_member.name), [this, amount = m_picker.amount()] {
            if (auto request = scoreSharing().give(m_member.uid, amount)) request->then(this, [this] { setData(); })->sendAndRelease();
        });
    }
    BIND_ALL(m_touchNode, m_playerIcon, m_playeName, m_popUpTips, m_allotBtn, m_barNode, m_editNode, onClickAllotBtn, onAddClick,
             onSubClick);
    CCSafeObject<Node> m_touchNode, m_playerIcon, m_barNode, m_editNode;
    CCSafeObject<CCLabelVQ> m_playeName, m_popUpTips;
    CCSafeObject<ControlButton> m_allotBtn;
    LordFace m_member;
    AmountPicker m_picker;
};

class SingleScoreActiveAllotCell : public LayoutCell<SingleScoreActiveAllotCell> {
public:
    bool init() override { return load("SingleScoreActiveAllotCell"); }
    void setData(const HistoryScoreInfo& gift) {
        m_timeTxt->setString(CCCommonUtils::timeStampToDate(long(gift.time)));
        m_commanderTxt->setString(gift.name);
        m_pointTxt->setString(written::count(toLong(gift.score)));
    }

private:
    BIND_ALL(m_timeTxt, m_commanderTxt, m_pointTxt);
    CCSafeObject<CCLabelVQ> m_timeTxt, m_commanderTxt, m_pointTxt;
};

class SingleScoreActiveAllotPopUpView : public PopupBaseView {
public:
    static SingleScoreActiveAllotPopUpView* create() { return make<SingleScoreActiveAllotPopUpView>(); }
    bool init() override {
        if (!load("SingleScoreActiveAllotPopUp")) return false;
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 56}, nullptr, {.empty = "79000231"});
        closeOutside(m_clickArea);
        if (auto request = scoreSharing().getHistory())
            request->fills(m_list)->then(this, [this] { m_list.show(scoreSharing().history); })->sendAndRelease();
        return true;
    }

private:
    void onCloseBtnClick() { closeSelf(); }
    BIND_ALL(m_clickArea, m_infoList, onCloseBtnClick);
    CCSafeObject<Node> m_clickArea, m_infoList;
    ListOf<SingleScoreActiveAllotCell> m_list;
};

// --- what kills of weaker lords still count

class SingleScoreAttenuationCell : public LayoutCell<SingleScoreAttenuationCell> {
public:
    bool init() override { return load("SingleScoreAttenuationCell"); }
    void setData(const std::string& rate) {  // "11-15;80"
        const auto parts = splitText(rate, ";");
        const std::string kept(parts.size() > 1 ? parts[1] : "");
        m_baseTxt->setString(std::string(parts[0]));
        m_ratioTxt->setString(kept.empty() || kept == "0" ? kept : kept + "%");
    }

private:
    BIND_ALL(m_baseTxt, m_ratioTxt);
    CCSafeObject<CCLabelVQ> m_baseTxt, m_ratioTxt;
};

class SingleScoreAttenuationPopUp : public PopupBaseView {
public:
    static SingleScoreAttenuationPopUp* create() { return make<SingleScoreAttenuationPopUp>(); }
    bool init() override {
        if (!load("SingleScoreAttenuationPopUp")) return false;
        const Dictionary* rates = CCCommonUtils::getDictionaryData("event_show", CC_ITOA(buildings().getMainCityLv()), kXmlScoreFix);
        std::vector<std::string> shown;
        for (int number = 1; number <= 6; ++number)
            if (const std::string rate = rates->getString(fmt::format("rate{}", number)); !rate.empty()) shown.push_back(rate);
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 52}, nullptr, {.empty = "79000286", .plate = m_clickArea});
        m_list.show(shown);
        closeOutside(m_clickArea);
        return true;
    }

private:
    void onCloseClick() { closeSelf(); }
    BIND_ALL(m_clickArea, m_infoList, onCloseClick);
    CCSafeObject<Node> m_clickArea, m_infoList;
    ListOf<SingleScoreAttenuationCell> m_list;
};
}

PopupBaseView* openScoreShare(const AllianceInfoMember& member) {
    return asDialog(DistributionScoreView::create({member.uid, member.name, member.abbr, member.pic, member.picVer}));
}
PopupBaseView* openScoreGifts() { return asDialog(SingleScoreActiveAllotPopUpView::create()); }
PopupBaseView* openShrinkingPoints() { return asDialog(SingleScoreAttenuationPopUp::create()); }
