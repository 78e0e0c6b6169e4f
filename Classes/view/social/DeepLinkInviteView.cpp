// Invitations by code and link, and the points that invitees bring: who the player invited, and who invited him.
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "commands/social/InviteCommands.h"
#include "controller/payment/PayController.h"
#include "controller/social/FBUtilies.h"
#include "engine/host/http.h"
#include "engine/ui/edit_box.h"
#include "records/data.h"
#include "socialWindows.h"
#include "view/kit/kit.h"
#include "view/store/store.h"

namespace {

struct Invitee {
    std::string uid, name;
    int direct = 0, indirect = 0;  // points
};

struct Invitees {
    std::vector<Invitee> list;  // in order of their first entry
    int direct = 0, indirect = 0;

    // Of the types 0 and 2 are direct, 1 and 3 indirect, others neither.
    void read(const Array* entries) {
        constexpr int kRepeated = 2, kDirect = 0, kIndirect = 1;
        eachDictionary(entries, [&](const Dictionary& entry) {
            // Clearing the bit of kRepeated turns 2 into 0 and 3 into 1. An entry without a type
            // starts as -1 and becomes -3, which is neither direct nor indirect and adds no
            // points.
            const int type = entry.getInt("type", -1) & ~kRepeated, gold = entry.getInt("gold");
            const int directly = type == kDirect ? gold : 0, indirectly = type == kIndirect ? gold : 0;
            // The totals are taken before the uid is looked at, so an entry without one still
            // counts there but gets no row. Gold 5 of type 0 and 2 of type 3 for one uid, then 4
            // of type 0 without uid, give a row of 5 and 2 and totals of 9 and 2.
            direct += directly;
            indirect += indirectly;
            const std::string uid = entry.getString("inviteeUid");
            if (uid.empty()) return;
            auto known = std::ranges::find(list, uid, &Invitee::uid);
            // New invitees go to the end, which keeps the order, and insert returns the place of
            // the new one, so the sums below serve both cases. The name stays that of the first
            // entry.
            if (known == list.end()) known = list.insert(known, {uid, entry.getString("inviteeName")});
            known->direct += directly;
            known->indirect += indirectly;
        });
    }
};
}

// --- the record

class DeepLinkInviteCell : public LayoutCell<DeepLinkInviteCell> {
public:
    bool init() override { return load("DeepLinkInviteCell"); }
    void setData(const Invitee& invitee, bool isStriped) {
        m_cellBg->setVisible(isStriped);
        m_nameTxt->setString(invitee.name);
        m_directPoint->setString(std::to_string(invitee.direct));
        m_inDirectPoint->setString(std::to_string(invitee.indirect));
    }

private:
    BIND_ALL(m_cellBg, m_nameTxt, m_directPoint, m_inDirectPoint);
    CCSafeObject<Node> m_cellBg;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_directPoint, m_inDirectPoint;
};

class DeepLinkInviteView : public PopupBaseView {
public:
    static DeepLinkInviteView* create(const Invitees& invitees) { return make<DeepLinkInviteView>(invitees); }
    using PopupBaseView::init;
    bool init(const Invitees& invitees) {
        if (!load("DeepLinkInviteView")) return false;
        m_list.make(m_listContainer, {m_listContainer->getContentSize().width, 53}, nullptr, {.empty = "invite_nobody"});
        // The function keeps its own copy of the list, because the rows may be filled after init,
        // when the caller's invitees may have been replaced by a newer reply.
        m_list.show(int(invitees.list.size()),
                    [list = invitees.list](DeepLinkInviteCell* cell, int index) { cell->setData(list[index], index % 2 == 1); });
        m_infoLabel1->setString(std::to_string(invitees.list.size()));
        m_infoLabel2->setString(std::to_string(invitees.direct));
        m_infoLabel3->setString(std::to_string(invitees.indirect));
        m_mallBtn->setVisible(CCCommonUtils::checkIsOpenByKey("invite_score_shop_switch"));
        return true;
    }
    void onShown() override { setTitleName(lang("79010680")); }
    void onClickMall() { openPointMall(); }

private:
    BIND_ALL(m_listContainer, m_infoLabel1, m_infoLabel2, m_infoLabel3, m_mallBtn, onClickMall);
    CCSafeObject<Node> m_listContainer;
    CCSafeObject<CCLabelVQ> m_infoLabel1, m_infoLabel2, m_infoLabel3;
    CCSafeObject<ControlButton> m_mallBtn;
    ListOf<DeepLinkInviteCell> m_list;
};

// --- the window

class DeepLinkView : public PopupBaseView {
public:
    static DeepLinkView* create() { return make<DeepLinkView>(); }
    bool init() override {
        constexpr int kLongestCode = 16;
        if (!load("QJInviteView", {common(16)})) return false;
        m_codeBox->setMaxLength(kLongestCode);
        m_invCode->setString(player().inviCode);
        // Runs when a tab is chosen: the title follows the tab, and a half-typed code or a red
        // complaint from before does not linger.
        m_tabs.use({m_selInviteBtn, m_selBeInvitedBtn}, [this](int) {
            showTitle();
            sayOfCode("105049", palette::bone);
            m_codeBox->setText("");
        });
        m_tabs.setPages({m_inviteNode, m_beInvitedNode});
        m_tabs.select(0);
        // Until the reply tells otherwise the player is taken to have no inviter, and the entry
        // for a code is open.
        showInviter({});
        return true;
    }
    void onShown() override {
        showTitle();
        (new GetInviteScoreCommand)->withSpinner()->then(this, [this](const Dictionary& reply) { readScore(reply); })->sendAndRelease();
    }
    void onExit() override {
        data().supportViewOpened = false;
        PopupBaseView::onExit();
    }

    // An empty box is answered on the spot, without a request. A name in the reply closes the
    // entry through showInviter. Clearing the box is left to atEnd, apart from what is done on
    // success.
    void onClickOk() {
        const std::string code = m_codeBox->getText();
        if (code.empty()) return sayOfCode("105077", palette::red);
        (new InviteCodeAcceptCommand(code))
            ->busy(m_OkBtn)
            ->then(this, [this](const Dictionary& reply) { showInviter(reply.getString("name")); })
            ->atEnd(this, [this] { m_codeBox->setText(""); })
            ->sendAndRelease();
    }

    void onClickInvite() {
        const std::string uid = settings().getStringForKey("game_uid");
        if (uid.empty()) return CCCommonUtils::flyText("Data error...", palette::red);
        // The page's own = and & are written %3D and %26 because the whole address becomes the
        // value of link= below; a bare & would end that value and cut off the uid. For uid 12345
        // the query decodes to title=new&value=12345. The uid also goes into the al address.
        const std::string page = service::text("downloadBase") + "/nimbdownload.html?title%3Dnew%26value%3D" + uid;
        const std::string link = fmt::format("{}/?link={}&al=nimb://deeplink/new/{}&apn={}&isi={}&ibi={}&ius=nimb&ad=1",
                                             service::text("dynamicLinkBase"),
                                             page,
                                             uid,
                                             service::text("storePackage"),
                                             service::text("storeAppId"),
                                             service::text("storeBundleId"));
        FBUtilies::fbPublishFeedDialog(
            "", "Join us", "Let's play together", link, service::text("feedPictureBase") + "/qj/fbshare/fra.jpg", 0, "");
    }
    // Hands over what has been read so far. Before the score has come this is empty, and the
    // record shows its text for nobody.
    void onClickRecord() { openPanel(DeepLinkInviteView::create(m_invitees)); }

private:
    BIND_ALL(m_inviteNode, m_beInvitedNode, m_enterCodeNode, m_rulesTxt, m_codeLabel, m_invCode, m_inviterTxt, m_myInviterName,
             m_inviterDes, m_selInviteBtn, m_selBeInvitedBtn, m_OkBtn, m_codeBox, onClickRecord, onClickInvite, onClickOk);

    void showTitle() { setTitleName(lang(m_tabs.selected() == 0 ? "105359" : "105365")); }

    void sayOfCode(const char* key, Color3B color) {
        m_codeLabel->setString(lang(key));
        m_codeLabel->setColor(color);
    }

    void readScore(const Dictionary& reply) {
        // Emptied first, since read adds to what is there: a second reply would otherwise double
        // the points.
        m_invitees = {};
        m_invitees.read(reply.getArray("inviters"));
        // Whether there is an inviter is told by the uid, not by the name. Without one the window
        // stays as init left it, or as an accepted code has since made it.
        if (!reply.getString("uid").empty()) showInviter(reply.getString("name"));
        const auto number = [&](const char* key) { return std::to_string(reply.getInt(key)); };
        // The order of the arguments is that of the places in the text, so it must change together
        // with the text.
        m_rulesTxt->setString(lang("171229",
                                   number("directScore"),
                                   number("indirectScore"),
                                   number("goldDirectScore"),
                                   PayController::getDollarText("1", ""),
                                   number("goldIndirectScore")));
    }

    // Called from init, from the score and from an accepted code, so it sets each part both ways
    // and doesn't rely on what was shown before.
    void showInviter(const std::string& name) {  // "": he has none, and may enter a code
        m_enterCodeNode->setVisible(name.empty());
        m_inviterDes->setString(lang(name.empty() ? "171231" : "105044"));
        m_inviterTxt->setVisible(!name.empty());
        m_myInviterName->setString(name);
    }

    CCSafeObject<Node> m_inviteNode, m_beInvitedNode, m_enterCodeNode;
    CCSafeObject<CCLabelVQ> m_rulesTxt, m_codeLabel, m_invCode, m_inviterTxt, m_myInviterName, m_inviterDes;
    CCSafeObject<ControlButton> m_selInviteBtn, m_selBeInvitedBtn, m_OkBtn;
    CCSafeObject<EditBox> m_codeBox;
    Invitees m_invitees;
    Tabs m_tabs;
};

PopupBaseView* openInviteCodes() { return asPanel(DeepLinkView::create()); }
