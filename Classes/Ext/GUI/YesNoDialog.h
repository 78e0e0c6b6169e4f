#pragma once
// The game's one message box: a text, OK with or without a price, cancel, a tick box, a countdown. Nobody builds it by hand: fill in a
// `Question` and `open` it, or call one of the functions for the usual kinds.
// A tap anywhere closes it; within its frame that also runs `closed`.
#include "PopupBaseView.h"

struct Question {
    std::string text;
    std::string ok;      // on the OK button; empty: "confirm", unless there is a price or a caption
    std::string cancel;  // empty: the usual word; shown only with `hasCancel`
    bool hasCancel = false;

    std::string caption;  // above the price
    int gold = 0;         // from 1 on: a price
    std::string price;    // or another text in its place
    std::string priceIcon = "ui_gold.png";
    float iconHeight = 0;  // 0: as the layout has it

    CCSafeObject<CallFunc> yes, no, closed;
    CCSafeObject<CallFunc> ticked;  // shows a tick box, ticked at first; runs at each change
    std::function<void()> onOk;     // before it closes; `yes` comes afterwards

    // Closes when the time is over, without any callback.
    int seconds = 0;
    bool pricePerTime = false;  // the price falls with the time that is left
    bool canBeFree = true;
    int totalSeconds = 0, totalGold = 0;  // of the whole job; without them the usual price of that time
    int queueType = -1;
    std::string timePrefix;               // empty: the usual "time left"
    std::string timeKey;                  // the text itself tells the time: a key with {0}
    std::vector<std::string> queueLines;  // title, name, (the time), other queue
    int updateSeconds = 0;                // a time that only shows; the box stays

    bool hasButtons = true, netCheck = false;
    bool closesAll = false, opensAlliance = false;  // on OK and close
    bool afterChat = false;                         // waits until the chat screen is gone
    bool mustAnswer = false;                        // only its buttons close it
    bool offersTwoWays = false;                     // the second button doesn't mean "no": the back key closes the box and presses none
};

class YesNoDialog : public PopupBaseView {
public:
    static YesNoDialog* open(const Question& question);  // null: it comes later, or not at all

    static YesNoDialog* show(const std::string& text, CallFunc* yes = nullptr, int gold = 0, bool = false, CallFunc* no = nullptr,
                             CallFunc* ticked = nullptr, const char* caption = "", const char* icon = "");
    static YesNoDialog* show(const std::string& text, std::function<void()> onOk, int gold = 0, const char* okTitle = "");
    static YesNoDialog* lotteryShow(const std::string& text, CallFunc* yes, int, bool, CallFunc* no, CallFunc* ticked, const char* caption,
                                    const char* icon);
    static YesNoDialog* showButtonAndGold(const std::string& text, CallFunc* yes, const char* caption, int gold, const char* timeText = "");
    static YesNoDialog* showButtonAndPriceType(const std::string& text, CallFunc* yes, const char* caption, int priceType, int price);
    static YesNoDialog* showTime(const std::string& text, CallFunc* yes, int seconds, const char* okTitle, bool checkFree = true,
                                 int totalSeconds = 0, int totalGold = 0, int queueType = -1);
    static YesNoDialog* showTimeWithDes(const std::string& text, const char* prefix, int seconds);
    static YesNoDialog* showQueueConfirm(const std::string& title, CallFunc* yes, const char* name, const char* other, int seconds,
                                         int otherSeconds, const char* caption, int gold);
    static YesNoDialog* showYesDialog(const std::string& text, bool = false, CallFunc* yes = nullptr, bool = false);
    static YesNoDialog* showYesDialogWithTime(const char* textKey, int seconds, CallFunc* yes = nullptr);
    static YesNoDialog* showVariableTitle(const std::string& text, CallFunc* yes, const char* okTitle, bool alsoOnClose = false,
                                          int updateSeconds = 0, bool netCheck = false);
    static YesNoDialog* marchAlertShow(const std::string& text, CallFunc* yes, CallFunc* no);
    static YesNoDialog* show2BtnsDiaLog(const std::string& text, CallFunc* yes, CallFunc* no, const char* okTitle, const char* cancelTitle,
                                        bool netCheck = false);
    static YesNoDialog* showAllianceConfirm(const std::string& text, const char* okTitle);
    static YesNoDialog* showConfirmCloseAllView(const std::string& text, const char* okTitle);
    static YesNoDialog* showQuitDialog(CallFunc* yes);
    static YesNoDialog* gotoPayTips();  // not enough gold

    using PopupBaseView::init;
    bool init(const Question& question);

    void keypressedBtnOk();
    void keypressedBtnCancel();
    void keyPressedBtnClose();
    void onClickNoticeBtn();
    void onPingResult(Ref* text);

    void showCancelButton();
    void setYesButtonTitle(const std::string& title);
    void setYesText(const std::string& text);  // above the price
    void setNoButtonTitle(const std::string& title);
    void setUpAutoClose();  // no buttons; OK after 1.5 seconds
    void addToSubLayer(Node* node) { m_subLayer->addChild(node); }
    void clearSubLayer() { m_subLayer->removeAllChildren(); }
    Node* getGuideNode(const std::string& name);
    void showMuteTimeNode();
    static int getBannedTime(int box);  // seconds; -1: for good

    // Stays open, whatever is tapped.
    void setshouldSave(bool save) {
        m_shouldSave = save;
        showWayOut();
    }
    void setCloseOnNoButton(bool close) { m_closeOnNoButton = close; }
    void setDisableWhenTouched(bool disable) { m_disableWhenTouched = disable; }
    void checkNet();

    void onEnter() override;
    void onExit() override;
    bool onBackKey() override;  // as its cancel button; one that tells the player something first is closed
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch* touch, Event*) override;

    // --- for features to come; nobody uses these yet
    static YesNoDialog* showTipsDiaLog(const std::string& text);
    void hideNoButton();
    void showCancelButton2();
    CallFunc* getYesCallback() const { return m_question.yes; }
    void setYesCallback(CallFunc* call) { m_question.yes = call; }
    CallFunc* getNoCallback() const { return m_question.no; }
    void setNoCallback(CallFunc* call) { m_question.no = call; }
    CallFunc* getCloseCallback() const { return m_question.closed; }
    void setCloseCallback(CallFunc* call) { m_question.closed = call; }
    CallFunc* getSelCallback() const { return m_question.ticked; }
    void setSelCallback(CallFunc* call) { m_question.ticked = call; }
    bool getshouldSave() const { return m_shouldSave; }
    bool getCloseOnNoButton() const { return m_closeOnNoButton; }
    bool getDisableWhenTouched() const { return m_disableWhenTouched; }

private:
    void bindLayout(const Layout& layout) override;
    void setMessage(const std::string& text);
    void centreMessage();
    void showPrice(const std::string& price);
    void showPriceOfTime(int seconds);
    void arrangeOk();
    void showWayOut();
    void tick(float = 0);
    void closeAfterButton();
    int secondsLeft() const;

    Question m_question;
    double m_end = 0;  // of the countdown, on the game's clock
    float m_messageHeight = 0;
    int m_muteIndex = 0;
    bool m_shouldSave = false, m_closeOnNoButton = true, m_disableWhenTouched = false;

    CCSafeObject<ControlButton> m_btnOk, m_btnCancel, m_noticeBtn;
    CCSafeObject<CCLabelVQ> m_goldNum, m_btnText, m_titleText, m_tapBeside, m_noticeLabel, m_timeLabel, m_txt1, m_txt2, m_txt3, m_txt4;
    CCSafeObject<Sprite> m_goldIcon, m_noticeSpr, m_isConnect, m_isConnect_red, m_netServer, m_netServer_red;
    CCSafeObject<Node> m_noticeNode, m_subNode, m_roomNode, m_sprBG, m_muteTimeNode, m_box1, m_box2, m_box3, m_box4, m_selectSpr, m_netNode,
        m_netNodeSub1, m_netNodeSub_red;
    CCSafeObject<Layer> m_subLayer;
    CCSafeObject<CCLabelVQTTF> m_message;
};
