// Questions to testers, and what they answer.
#include "Ext/shorthands.h"
#include "accountWindows.h"
#include "controller/account/TestFeedBackController.h"
#include "engine/ui/edit_box.h"
#include "records/account/notices.h"
#include "records/data.h"

static std::string questionText(const Dictionary& entry) {
    const std::string content = entry.getString("content");
    return hasText(content) ? lang(content) : content;
}

class TestFeedBackCell : public LayoutCell<TestFeedBackCell> {
public:
    bool init() override { return load("TestFeedBackCell"); }
    void setData(const CCSafeObject<Dictionary>& entry) {
        const bool isAnswered = !entry->getString("suggestion").empty();
        setName("question:" + entry->getString("index"));
        m_infoTTF1->setString(questionText(*entry));
        m_infoTTF2->setString(lang(isAnswered ? "135600" : "135601"));
        m_infoTTF2->setColor(isAnswered ? palette::green : palette::amber);
    }

private:
    BIND_ALL(m_infoTTF1, m_infoTTF2);
    CCSafeObject<CCLabelVQ> m_infoTTF1, m_infoTTF2;
};

class TestEditView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static TestEditView* create(const CCSafeObject<Dictionary>& entry) { return make<TestEditView>(entry); }
    bool init(const CCSafeObject<Dictionary>& entry) {
        if (!load("TestEditView")) return false;
        closeOutside(m_touchNode);
        m_entry = entry;
        m_questionLabel->setString(questionText(*entry));
        m_field = InputFieldMultiLine::create(m_infoNode->getContentSize(), "u_spite28.png", 22);
        m_field->setName("m_answer");
        m_field->setLineNumber(6);
        m_field->setMaxChars(500);
        m_field->setPlaceHolder(lang("105206"));
        m_field->setText(entry->getString("suggestion"));
        m_infoNode->addChild(m_field);
        return true;
    }
    // However it is closed, what was written counts. An emptied answer stays as it was.
    void onExit() override {
        const std::string text = m_field->getText();
        if (!text.empty() && text != m_entry->getString("suggestion")) {
            Dictionary* edit = Dictionary::create();
            edit->set("index", m_entry->getString("index"));
            edit->set("suggestion", text);
            postNotification(notice::feedbackChanged, edit);
        }
        PopupBaseView::onExit();
    }

private:
    void onOkClick() { closeSelf(); }
    BIND_ALL(m_touchNode, m_infoNode, m_questionLabel, onOkClick);
    CCSafeObject<Node> m_touchNode, m_infoNode;
    CCSafeObject<CCLabelVQ> m_questionLabel;
    CCSafeObject<InputFieldMultiLine> m_field;
    CCSafeObject<Dictionary> m_entry;
};

class TestFeedBackView : public PopupBaseView {
public:
    static TestFeedBackView* create() { return make<TestFeedBackView>(); }
    bool init() override {
        if (!load("TestFeedBackView-1")) return false;
        m_nameEdit->setMaxLength(20);
        m_list.make(m_listNode, {560, 110}, [this](int row) { openDialog(TestEditView::create(m_entries[row])); });
        m_observers.on(notice::feedbackOpened, [this] { initData(); });
        m_observers.on(notice::feedbackChanged, [this] { m_changed.once(0, [this] { initData(); }); });
        if (feedback().getHasInit()) initData();
        else feedback().initFeedBack()->busy(m_listNode);
        return true;
    }

private:
    void initData() {
        m_serverLabel->setString(lang("105047") + feedback().getServerId());
        if (m_nameEdit->getText().empty()) m_nameEdit->setText(feedback().getName());
        m_entries.clear();
        for (size_t i = 0; i < feedback().getEntries()->count(); ++i) m_entries.emplace_back(feedback().getEntries()->getDictionary(i));
        m_list.show(m_entries);
    }
    void onOkClick() {
        if (!m_nameEdit->getText().empty()) feedback().setName(m_nameEdit->getText());
        if (feedback().getName().empty()) return toast("105085");
        feedback().sendCmd();
        closeSelf();
    }
    void onCloseBtnClick() { closeSelf(); }
    BIND_ALL(m_serverLabel, m_nameEdit, m_listNode, onOkClick, onCloseBtnClick);
    CCSafeObject<Node> m_listNode;
    CCSafeObject<CCLabelVQ> m_serverLabel;
    CCSafeObject<EditBox> m_nameEdit;
    std::vector<CCSafeObject<Dictionary>> m_entries;
    ListOf<TestFeedBackCell> m_list;
    Observers m_observers{this};
    Timer m_changed{this};
};

static CCSafeObject<Dictionary> sampleQuestion() {
    CCSafeObject<Dictionary> entry = Dictionary::create();
    entry->set("index", "1");
    entry->set("content", "feedback_question1");
    return entry;
}

extern const std::vector<WindowRow> feedbackWindowRows = {
    {"TestEditView", [] { return asDialog(TestEditView::create(sampleQuestion())); }},
    {"TestFeedBackView", [] { return asDialog(TestFeedBackView::create()); }, "server feedback 24"},
};
