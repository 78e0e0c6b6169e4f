// An alliance's message board, and the list of those whom it keeps out.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/LocalTextController.h"
#include "Ext/notices.h"
#include "allianceKit.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/ChatServiceNative.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "records/account/languages.h"
#include "records/chat/ChatInfo.h"
#include "records/chat/notices.h"
#include "view/chat/chat.h"
#include "view/kit/draft.h"
#include "view/lord/lord.h"

namespace {

using BoardPost = CCSafeObject<ChatInfo>;

// The picture of a post or a block: a lord's head, or an alliance's flag.
void showAuthor(Node* holder, bool isAlliance, const LordFace& face) {
    holder->removeAllChildren();
    if (isAlliance) AllianceFlagPar::in(holder, face.pic + ".png", 80);
    else PlayerHead::in(holder, face, 76, {.tapped = profileOf(face.uid)});
}

LordFace authorOf(const ChatInfo& post) { return {post.senderUid, post.senderName, post.asn, post.senderPic, post.senderPicVer}; }

class AllianceCommentCell : public LayoutCell<AllianceCommentCell> {
public:
    bool init() override { return load("AllianceCommentCell", {general(100)}); }
    float heightFor(const ChatInfo& post) {
        constexpr float kToggle = 34;
        m_msgText->setString(ChatController::showsTranslation(post) ? post.translationMsg : post.msg);
        return std::max(104.f, std::floor(heightOfText(m_msgText)) + 64) + (isTranslatable(post) ? kToggle : 0);
    }
    void setData(const BoardPost& post, bool isOnOwnBoard) {
        const float height = heightFor(*post);
        const bool isTranslated = ChatController::showsTranslation(*post);
        setName("post:" + post->senderName);
        setContentSize({getContentSize().width, height});
        m_bg->setContentSize({getContentSize().width, height - 6});
        m_topNode->setPositionY(height);
        m_nameText->setString(authorOf(*post).nameWithTag());
        m_timeText->setString(CCCommonUtils::timeStampToDHM(post->time));
        m_langNode->setVisible(isTranslatable(*post));
        m_translateLabel->setString(isTranslated ? lang("105321", languageInWords(post->originalLang)) : lang("105322"));
        TapArea::over(m_langNode, [post, isTranslated] {
            post->showsSource = isTranslated;
            postNotification(notice::chatChanged);
        });
        showAuthor(m_picNode, post->type == AllianceShieldInfo::kAlliance, authorOf(*post));
        if (!isOnOwnBoard) return;
        // Head and language have taps of their own.
        const Size plate = m_bg->getContentSize();
        const float left = m_nameText->getPositionX(), foot = m_langNode->isVisible() ? m_langNode->getContentSize().height : 0;
        TapArea::over(
            m_bg, {{left, foot}, {plate.width - left, plate.height - foot}}, [post] { openChatActions(post, chatChannel::board); });
    }

private:
    static bool isTranslatable(const ChatInfo& post) { return !post.translationMsg.empty() && !post.isOwn(); }
    BIND_ALL(m_bg, m_topNode, m_picNode, m_nameText, m_timeText, m_msgText, m_langNode, m_translateLabel);
    CCSafeObject<Node> m_bg, m_topNode, m_picNode, m_langNode;
    CCSafeObject<CCLabelVQ> m_nameText, m_timeText, m_msgText, m_translateLabel;
};

// With the Java module its text field takes the place of this one, which shows the same text.
class AllianceCommentView : public PopupBaseView, private ChatServiceMessageListener {
public:
    static AllianceCommentView* create(const std::string& allianceId) { return make<AllianceCommentView>(allianceId); }
    using PopupBaseView::init;
    bool init(const std::string& allianceId) {
        if (!load("AllianceCommentView")) return false;
        m_allianceId = allianceId;
        m_ruler = AllianceCommentCell::create();
        m_list.make(
            m_infoList, {608, 104}, nullptr, {.lengthOf = [this](int row) { return m_heights[row]; }, .empty = "alliance_no_posts"});
        m_observers.on(notice::chatChanged, [this] { refresh(); });
        m_input = InputFieldMultiLine::create(m_editNode->getContentSize(), "u_spite28.png", 22);
        m_input->setName("m_input");
        m_input->setLineNumber(2);
        m_input->setMaxChars(kLongestPost);
        m_input->setOnlySingleLine(true);
        m_editNode->addChild(m_input);
        keepDraft(m_input, place());
        m_observers.on(notice::textTyped, [this] { onTyped(); });
        m_observers.on({notice::keyboardOpened, notice::keyboardClosed}, [this] { m_list.fitScreen(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115929"));
        onTyped();
        (new GetAllianceCommentsCommand(m_allianceId, 1, language()))
            ->fills(m_list)
            ->then(this,
                   [this](const Dictionary& params) {
                       const size_t known = std::exchange(m_posts, {}).size();
                       showPosts(params.getArray("list"), known);
                   })
            ->sendAndRelease();
        if (!ChatServiceNative::enableNativeChat) return;
        ChatServiceNative::setSendMessageListener(this);
        ChatServiceNative::showChatInputView();
        ChatServiceNative::enableChatInputView();
    }
    void onExit() override {
        if (ChatServiceNative::sendMessageListener == this) {
            onTextChanged(ChatServiceNative::getChatInputText());
            ChatServiceNative::hideChatInputView();
            ChatServiceNative::disableChatInputView();
            ChatServiceNative::setSendMessageListener(nullptr);
        }
        PopupBaseView::onExit();
    }

private:
    void onTextChanged(const std::string& text) override {
        m_input->setText(text);
        onTyped();
    }
    void sendMessage(const std::string& text) override {
        onTextChanged(text);
        if (!text.empty()) onPostBtnClick();
    }

    std::string place() const { return "board:" + m_allianceId; }  // of the draft
    static std::string language() { return LocalTextController::shared()->getLanguageFileName(); }

    void onTyped() {
        const std::string text = m_input->getText();
        m_inputNum->setString(fmt::format("{}/{}", countUtf8(text), kLongestPost));
        m_sendBtn->setEnabled(!trimmed(text).empty());
    }

    void showPosts(const Array* newestFirst, size_t known = 0) {
        for (size_t i = newestFirst ? newestFirst->count() : 0; i-- > 0;)
            if (const Dictionary* post = newestFirst->getDictionary(i)) m_posts.emplace_back(ChatInfo::create(*post));
        chats().board = m_posts;
        refresh();
        if (m_posts.size() != known) m_list.scrollTo(int(m_posts.size()) - 1, false);
    }

    void refresh() {
        m_heights.clear();
        for (const BoardPost& post : m_posts) m_heights.push_back(m_ruler->heightFor(*post));
        m_list.show(int(m_posts.size()),
                    [this](AllianceCommentCell* cell, int row) { cell->setData(m_posts[row], m_allianceId == player().getAllianceId()); });
    }

    void onPostBtnClick() {
        if (data().getTimeStamp() - m_lastPost < chats().secondsBetweenLines) return toast("105307");
        m_lastPost = data().getTimeStamp();
        auto* request = new AllianceSendCommentCommand(m_allianceId, std::string(trimmed(m_input->getText())), language());
        sendDraft(request, m_input, place());
        onTyped();
        request->busy(m_sendBtn)
            ->then(this, [this](const Dictionary& post) { showPosts(Array::create({const_cast<Dictionary*>(&post)})); })
            ->sendAndRelease();
    }

    BIND_ALL(m_infoList, m_editNode, m_inputNum, m_sendBtn, onPostBtnClick);
    CCSafeObject<Node> m_infoList, m_editNode;
    CCSafeObject<InputFieldMultiLine> m_input;
    CCSafeObject<CCLabelVQ> m_inputNum;
    CCSafeObject<ControlButton> m_sendBtn;
    CCSafeObject<AllianceCommentCell> m_ruler;
    std::string m_allianceId;
    std::vector<BoardPost> m_posts;  // oldest first
    std::vector<float> m_heights;
    int m_lastPost = 0;
    ListOf<AllianceCommentCell> m_list;
    Observers m_observers{this};
};

// --- blocks

class AllianceUnlockCell : public LayoutCell<AllianceUnlockCell> {
public:
    bool init() override { return load("AllianceUnlockCell", {general(100)}); }
    void setData(const AllianceShieldInfo& block) {
        m_uuid = block.uuid;
        m_nameText->setString(nameWithTag(block.name, block.abbr));
        showAuthor(
            m_picContainer, block.type == AllianceShieldInfo::kAlliance, {block.uid, block.name, block.abbr, block.icon, block.picVer});
    }

private:
    void onUnBlockClick() {
        (new AllianceCommentShieldRemove(m_uuid))
            ->busy(this)
            ->then([uuid = m_uuid](const Dictionary&) { postNotification("refreshDataList", String::create(uuid)); })
            ->sendAndRelease();
    }
    BIND_ALL(m_picContainer, m_nameText, onUnBlockClick);
    CCSafeObject<Node> m_picContainer;
    CCSafeObject<CCLabelVQ> m_nameText;
    std::string m_uuid;
};

class AllianceUnlockView : public PopupBaseView {
public:
    static AllianceUnlockView* create() { return make<AllianceUnlockView>(); }
    bool init() override {
        if (!load("AllianceUnlockView")) return false;
        m_list.make(m_container, {608, 110});
        m_tabs.make(m_tabNode, {"board_blocked_lords", "board_blocked_alliances"}, [this](int) { showTab(); });
        m_tabs.mark(0);
        m_observers.on("refreshDataList", [this](String* uuid) {
            std::erase_if(m_blocks, [&](const AllianceShieldInfo& block) { return block.uuid == uuid->str(); });
            showTab();
        });
        return true;
    }
    void onShown() override {
        setTitleName(lang("115924"));
        (new AllianceCommentShieldList)
            ->fills(m_list)
            ->then(this,
                   [this](const Dictionary& params) {
                       m_blocks.clear();
                       eachDictionary(params.getArray("list"),
                                      [this](Dictionary& each) { m_blocks.push_back(AllianceShieldInfo::from(each)); });
                   })
            ->atEnd(this, [this] { showTab(); })
            ->sendAndRelease();
    }

private:
    void showTab() {
        const int type = m_tabs.selected() == 0 ? AllianceShieldInfo::kLord : AllianceShieldInfo::kAlliance;
        std::vector<AllianceShieldInfo> shown = m_blocks;
        std::erase_if(shown, [&](const AllianceShieldInfo& block) { return block.type != type; });
        m_list.setEmptyText(type == AllianceShieldInfo::kLord ? "115267" : "115268");
        m_list.show(shown);
    }
    BIND_ALL(m_tabNode, m_container);
    CCSafeObject<Node> m_tabNode, m_container;
    std::vector<AllianceShieldInfo> m_blocks;
    Tabs m_tabs;
    ListOf<AllianceUnlockCell> m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openAllianceBoard(const std::string& allianceId) { return asPanel(AllianceCommentView::create(allianceId)); }
PopupBaseView* openBoardBlocks() { return asPanel(AllianceUnlockView::create()); }
