// Allies' troops in the own city, and how they are sent.
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "records/alliance/AllianceRecords.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "view/alliance/alliance.h"
#include "warKit.h"

namespace {
class YuanJunTipView : public PopupBaseView {
public:
    static YuanJunTipView* create(const worldGrid::Place& city) { return make<YuanJunTipView>(city); }
    using PopupBaseView::init;
    bool init(const worldGrid::Place& city) {
        if (!load("YuanJunTipView")) return false;
        m_city = city;
        closeOutside(m_bg);
        m_numNode->setVisible(false);
        m_sendBtn->setEnabled(false);
        return true;
    }
    void onShown() override {
        (new AllianceReinforceSoldier(m_city.index))->then(this, [this](const Dictionary& reply) { getData(reply); })->sendAndRelease();
    }

private:
    BIND_ALL(m_bg, m_numNode, m_numTxt, m_tipTxt1, m_sendBtn, onSendClick, onCancelClick);
    void getData(const Dictionary& reply) {
        const int forces = reply.getInt("forces"), most = reply.getInt("max");
        m_room = most - forces;
        m_numTxt->setString(written::count(forces) + "/" + written::count(most));
        m_numNode->setVisible(most > 0);
        m_sendBtn->setEnabled(m_room > 0);
        if (most > 0) return;
        m_tipTxt1->setString(lang("115174"));
        m_tipTxt1->setColor(palette::red);
    }
    void onCancelClick() { closeSelf(); }
    void onSendClick() {
        const MarchSetUp setUp{
            .target = m_city, .haveOwner = kOwned, .troopLimit = m_room, .method = kReinforceMarch, .targetType = kCityTile};
        closeSelf();
        world().openMarchDeploy(setUp);
    }

    CCSafeObject<Node> m_bg, m_numNode;
    CCSafeObject<CCLabelVQ> m_numTxt, m_tipTxt1;
    CCSafeObject<ControlButton> m_sendBtn;
    worldGrid::Place m_city;
    int m_room = 0;
};

// --- who stands here

class YuanJunDetailView : public PopupBaseView {
public:
    static YuanJunDetailView* create() { return make<YuanJunDetailView>(); }
    bool init() override {
        if (!load("YuanJunDetailView")) return false;
        if (const FunBuildInfo* embassy = buildings().getFunbuildById(buildings().getMaxLvBuildByType(buildingTypes::kEmbassy)))
            m_capacity = embassy->para3 + int(CCCommonUtils::getEffectValueByNum(effectIds::kReinforcementRoom));
        m_list.make(m_infoList, [](const TroopRowData&) {});
        m_tip->setVisible(false);
        showCount();
        return true;
    }
    void onShown() override {
        setTitleName(lang("108728"));
        ask((new AllianceRallyListCommand)->withHint());
    }

private:
    void ask(CommandBase* request) {
        request->then(this, [this](const Dictionary& reply) { getServerData(reply); })->sendAndRelease();
    }
    void showCount() { m_numTxt->setString(written::count(m_forces) + "/" + written::count(m_capacity)); }
    void getServerData(const Dictionary& reply) {
        m_forces = reply.getInt("forces");
        std::vector<TroopRowData> rows;
        eachDictionary(reply.getArray("list"), [&](const Dictionary& entry) {
            auto* troops = autoreleased(new YuanJunInfo());
            troops->parseInfo(entry);
            rows.push_back({.troops = troops,
                            .text = lang("115029", written::count((long long)troops->power)),
                            .action = lang("115157"),
                            .act = [this, uuid = troops->uuid] { sendHome(uuid); }});
        });
        m_tip->setVisible(rows.empty());
        m_list.show(std::move(rows));
        showCount();
    }
    void sendHome(const std::string& uuid) {
        (new YuanYunReturnCommand(uuid))
            ->withHint()
            ->then(this,
                   [this, uuid] {
                       auto& rows = m_list.rows();
                       for (const TroopRowData& row : rows)
                           if (row.troops->uuid == uuid) m_forces = std::max(0, m_forces - row.troops->num);
                       std::erase_if(rows, [&](const TroopRowData& row) { return row.troops->uuid == uuid; });
                       m_tip->setVisible(rows.empty());
                       m_list.refresh();
                       showCount();
                   })
            ->sendAndRelease();
    }
    BIND_ALL(m_infoList, m_numTxt, m_tip);
    CCSafeObject<Node> m_infoList;
    CCSafeObject<CCLabelVQ> m_numTxt, m_tip;
    int m_capacity = 0, m_forces = 0;
    TroopList m_list;
    AlliedMarches m_news{this, [this] { ask((new AllianceRallyListCommand)->silently()); }};
};

// --- whom to help

class YuanJunCell : public LayoutCell<YuanJunCell> {
public:
    bool init() override { return load("YuanJunCell"); }
    void setData(const CCSafeObject<AllianceInfoMember>& member) {
        m_tile = member->pointId;
        PlayerHead::in(m_head, {.uid = member->uid, .name = member->name, .pic = member->pic, .picVer = member->picVer}, 84);
        m_nameTxt->setString(member->name);
        m_powerTxt->setString(lang("115029", written::count(member->power)));
        m_btnHelp->setEnabled(m_tile > 0);
    }

private:
    void onBtnHelpClick() { openReinforceTip(placeAt(m_tile)); }
    BIND_ALL(m_head, m_nameTxt, m_powerTxt, m_btnHelp, onBtnHelpClick);
    CCSafeObject<Node> m_head;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_powerTxt;
    CCSafeObject<ControlButton> m_btnHelp;
    int m_tile = 0;
};

class YuanJunView : public PopupBaseView {
public:
    static YuanJunView* create() { return make<YuanJunView>(); }
    bool init() override {
        if (!load("YuanJunView")) return false;
        m_list.make(m_infoList, {608, 116}, nullptr, {.empty = "reinforce_nobody"});
        m_observers.on(notice::allianceChanged, [this] { askForMembers(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("108728"));
        askForMembers();
    }

private:
    void askForMembers() {
        if (!player().isInAlliance()) return;
        (new GetAllianceMembersCommand(ownAlliance().uid))
            ->fills(m_list)
            ->then(this,
                   [this](const Dictionary& reply) {
                       std::vector<CCSafeObject<AllianceInfoMember>> members;
                       eachDictionary(reply.getArray("list"), [&](const Dictionary& entry) {
                           if (entry.getString("uid") != player().uid)
                               members.emplace_back(AllianceInfoMember::create(entry, ownAlliance().uid));
                       });
                       std::ranges::stable_sort(members, {}, [](const auto& member) { return member->rank; });
                       m_list.show(members);
                   })
            ->sendAndRelease();
    }
    BIND_ALL(m_infoList);
    CCSafeObject<Node> m_infoList;
    ListOf<YuanJunCell> m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openReinforceTip(const worldGrid::Place& city) {
    if (!world().mayMarchTo(city)) return nullptr;
    if (world().getCurrentMarchCount() >= world().getMaxMarchCount()) {
        world().showMarchAlert(world().getMaxMarchCount());
        return nullptr;
    }
    return asDialog(YuanJunTipView::create(city));
}
PopupBaseView* openReinforcements() { return asPanel(YuanJunDetailView::create()); }
PopupBaseView* openReinforcePicker() { return player().isInAlliance() ? asPanel(YuanJunView::create()) : openAllianceLobby(); }
