// A stake: chosen, working for a day, ready to be taken. The window shows what the server says of it.
#include "Ext/GUI/Bars.h"
#include "Ext/utils/written.h"
#include "commands/items/ItemCommands.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/city/FunBuildController.h"
#include "heroParts.h"
#include "records/data.h"
#include "records/lord/GeneralState.h"
#include "records/lord/SkillCDInfo.h"

class InvestmentCell : public Node, public LayoutView {
public:
    static InvestmentCell* create(int resource, long long most) { return make<InvestmentCell>(resource, most); }
    using Node::init;
    bool init(int resource, long long most) {
        if (!Node::init() || !load("InvestmentCell")) return false;
        m_resource = resource;
        m_most = most;
        setName(fmt::format("stake{}", resource));
        icon(m_resource_icon_node, CCCommonUtils::getResourceIconByType(resource), 56);
        m_resource_name->setString(CCCommonUtils::getResourceNameByType(resource));
        m_resource_num->setString(written::brief(most));
        return true;
    }
    // Of one that may be chosen. Another slider that has left 0 shuts it.
    void makeSlider(std::function<void(InvestmentCell*)> moved) {
        m_slider.make({.bar = m_sliderNode}, [this, moved](int) {
            show();
            moved(this);
        });
        m_resource_name->setPositionY(60);  // over the slider
        m_slider.setRange(0, int(std::min<long long>(m_most, held())));
        m_slider.setAmount(0);
        show();
    }
    void setOpen(bool open) { m_sliderNode->setVisible(open && isEnough()); }
    bool isEnough() const { return held() >= 1000; }
    int amount() const { return m_slider.amount(); }
    int resource() const { return m_resource; }

private:
    BIND_ALL(m_resource_icon_node, m_resource_name, m_resource_num, m_sliderNode);
    long long held() const { return m_resource == 5 ? player().gold : CCCommonUtils::getCurResourceByType(m_resource); }
    void show() { m_resource_num->setString(written::brief(m_slider.amount()) + "/" + written::brief(m_most)); }
    int m_resource = 0;
    long long m_most = 0;
    CCSafeObject<Node> m_resource_icon_node, m_sliderNode;
    CCSafeObject<CCLabelVQ> m_resource_name, m_resource_num;
    AmountPicker m_slider;
};

class InvestmentPopUpView : public PopupBaseView {
    static constexpr float kCellHeight = 86;
    static constexpr const char* kInvestment = "650005";

public:
    enum State { kChoose, kRuns, kReady };
    static InvestmentPopUpView* create(const Dictionary& state) { return make<InvestmentPopUpView>(state); }
    using PopupBaseView::init;
    bool init(const Dictionary& state) {
        if (!state.has("popup") || !load("InvestmentPopUpView")) return false;
        closeOutside(m_newClickArea);
        setData(state, State(state.getInt("popup")));
        return true;
    }
    // Using the skill only tells how the stake stands. What the player is choosing stays.
    void onNewLogin() override {
        if (!lordGeneral()) return;
        (new UseSkillCommand(kInvestment, lordGeneral()->uuid))
            ->then(this,
                   [this](const Dictionary& state) {
                       if (const State now = State(state.getInt("popup")); now != m_state) setData(state, now);
                   })
            ->silently()
            ->sendAndRelease();
    }

private:
    BIND_ALL(m_newClickArea, m_investment_status_des, m_skill_status_des, m_cellListNode, m_useBtn, onUseClick);

    void setData(const Dictionary& state, State now) {
        m_state = now;
        m_cells.clear();
        m_cellListNode->removeAllChildren();
        m_left.stop();
        resizeOnPlate(m_newClickArea, m_cellListNode, kCellHeight * (m_state == kChoose ? 5 : 1));
        if (m_state == kChoose) return showOffers(state.getString("para1"));
        m_rate = fmt::format("{}%", int(state.getDouble("rate") * 100 + 1e-6));
        addCell(state.getInt("resourceType"), state.getLong(m_state == kRuns ? "investVal" : "gainsVal"));
        if (m_state == kReady) return showReady();
        m_useBtn->setVisible(false);
        m_skill_status_des->setString(lang("131954"));
        const auto& times = GlobalData::state<SkillCDState>().skillCDMap;
        const auto skill = times.find(kInvestment);
        m_left.start([this](int left) { m_investment_status_des->setString(written::joined(lang("131952"), written::countdown(left))); },
                     skill == times.end() ? 0 : skill->second.endTime,
                     [this, gains = state.getLong("gainsVal")] {
                         const int resource = m_cells.front()->resource();
                         m_cells.clear();
                         m_cellListNode->removeAllChildren();
                         addCell(resource, gains);
                         showReady();
                     });
    }

    void showReady() {
        m_state = kReady;
        m_skill_status_des->setString(lang("131955"));
        m_investment_status_des->setString(written::joined(lang("131951"), m_rate));
        showButton("131953", true);
    }

    void showOffers(const std::string& offers) {
        m_skill_status_des->setString("");
        m_investment_status_des->setString(lang("131951") + "  200%-1000%");
        showButton("131950", false);
        for (int resource : {0, 3, 2, 1, 5}) {
            const int opens = resource == 2 ? buildings().getIronOpenLv() : resource == 1 ? buildings().getStoneOpenLv() : 0;
            if (buildings().getMainCityLv() < opens) continue;
            for (const std::string& offer : CCCommonUtils::splitString(offers, "|"))
                if (const auto parts = CCCommonUtils::splitString(offer, ";"); parts.size() == 2 && toInt(parts[0]) == resource) {
                    InvestmentCell* cell = addCell(resource, toLong(parts[1]));
                    cell->makeSlider([this](InvestmentCell* moved) { onValueChange(moved); });
                    cell->setOpen(true);
                    break;
                }
        }
    }

    void onValueChange(InvestmentCell* moved) {
        for (auto& cell : m_cells) cell->setOpen(moved->amount() == 0 || cell == moved);
        m_useBtn->setEnabled(moved->amount() > 0);
    }

    InvestmentCell* addCell(int resource, long long amount) {
        InvestmentCell* cell = InvestmentCell::create(resource, amount);
        m_cells.push_back(cell);
        cell->setPosition(0, m_cellListNode->getContentSize().height - kCellHeight * float(m_cells.size()));
        m_cellListNode->addChild(cell);
        return cell;
    }

    void showButton(const char* title, bool enabled) {
        CCCommonUtils::setButtonTitle(m_useBtn, lang(title).c_str());
        m_useBtn->setVisible(true);
        m_useBtn->setEnabled(enabled);
    }

    void onUseClick() {
        const auto chosen = std::ranges::find_if(m_cells, [](auto& cell) { return cell->amount() > 0; });
        if (m_state == kRuns || !lordGeneral() || (m_state == kChoose && chosen == m_cells.end())) return;
        m_useBtn->setEnabled(false);
        const bool stakes = m_state == kChoose;
        auto* request =
            new UserBankCommand(stakes ? 1 : 2, lordGeneral()->uuid, stakes ? (*chosen)->resource() : 0, stakes ? (*chosen)->amount() : 0);
        request->busy(m_useBtn)
            ->then(this, [this, stakes](const Dictionary& state) { setData(state, stakes ? kRuns : kChoose); })
            ->orElse(this, [this] { m_useBtn->setEnabled(true); })
            ->sendAndRelease();
    }

    State m_state = kChoose;
    std::string m_rate;
    CCSafeObject<Node> m_newClickArea, m_cellListNode;
    CCSafeObject<CCLabelVQ> m_investment_status_des, m_skill_status_des;
    CCSafeObject<ControlButton> m_useBtn;
    std::vector<CCSafeObject<InvestmentCell>> m_cells;
    Countdown m_left{this};
};

PopupBaseView* openInvestment(const Dictionary& state) { return asDialog(InvestmentPopUpView::create(state)); }
