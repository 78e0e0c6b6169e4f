// Help with a contest: what is asked most, and a conversation with customer support.
#include "controller/events/contestSupport.h"
#include "controller/platform/ECServiceNative.h"
#include "events.h"
#include "records/data.h"
#include "view/kit/kit.h"

class QJserverProLayer : public PopupBaseView {
public:
    static QJserverProLayer* create() { return make<QJserverProLayer>(); }
    bool init() override {
        if (!load("serverProLayer", {common(15)})) return false;
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, onInfoBtnClick, onSendBtnClick);
    void onInfoBtnClick() {
        data().supportViewOpened = true;
        ECServiceNative::showSingleFAQ("1847", configForAnswers());
    }
    void onSendBtnClick() {
        data().supportViewOpened = true;
        ECServiceNative::showElva(player().name, player().uid, player().serverId, data().parseRegisterId, "1", configForConversation());
    }
    CCSafeObject<Node> m_touchNode;
};

PopupBaseView* openContestSupport() { return asDialog(QJserverProLayer::create()); }
