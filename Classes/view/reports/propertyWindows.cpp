// What the signs of a battle's attributes mean, and for game masters the fight's own figures.
#include "Ext/CCDevice.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "battleCells.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "records/fillRecord.h"

class MailBattlePropertyLegendCell : public Node, public LayoutView {
public:
    using Record = const Dictionary*;
    static MailBattlePropertyLegendCell* create(bool isStriped, Record first, Record second) {
        return make<MailBattlePropertyLegendCell>(isStriped, first, second);
    }
    using Node::init;
    bool init(bool isStriped, Record first, Record second) {
        if (!load("MailBattlePropertyPicCell")) return false;
        m_bg->setVisible(isStriped);
        const auto show = [](Node* picture, CCLabelVQ* text, Record record) {
            if (record) icon(picture, record->getString("icon") + ".png", 34);
            text->setString(record ? lang(record->getString("name")) : "");
        };
        show(m_propertyPic0, m_propertyDesText0, first);
        show(m_propertyPic1, m_propertyDesText1, second);
        return true;
    }

private:
    BIND_ALL(m_bg, m_propertyPic0, m_propertyPic1, m_propertyDesText0, m_propertyDesText1);
    CCSafeObject<Node> m_bg, m_propertyPic0, m_propertyPic1;
    CCSafeObject<CCLabelVQ> m_propertyDesText0, m_propertyDesText1;
};

// A small window with one column.
class PropertyWindow : public PopupBaseView {
protected:
    bool loadColumn(const std::string& title) {
        if (!load("MailBattlePropertyLegendView")) return false;
        m_upTitle->setString(title);
        m_column.make(m_infoContainer);
        closeOutside(m_plate);
        return true;
    }
    // As high as the column, at most as the layout has it.
    void showColumn() {
        resizeOnPlate(m_plate, m_infoContainer, std::min(m_column.height(), m_infoContainer->getContentSize().height));
        m_column.view()->setViewSize(m_infoContainer->getContentSize());
        m_column.finish();
    }
    ReportColumn m_column;

private:
    BIND_ALL(m_plate, m_infoContainer, m_upTitle, btnClose);
    void btnClose() { closeSelf(); }
    CCSafeObject<Node> m_plate, m_infoContainer;
    CCSafeObject<CCLabelVQ> m_upTitle;
};

class MailBattlePropertyLegendView : public PropertyWindow {
public:
    static MailBattlePropertyLegendView* create() { return make<MailBattlePropertyLegendView>(); }
    bool init() override {
        if (!loadColumn(lang("102271"))) return false;
        std::vector<const Dictionary*> records;
        for (auto& [id, record] : *LocalController::shared()->getGroupByKey("mail_legend"))
            records.push_back(CCCommonUtils::castDict(record));
        for (size_t i = 0; i < records.size(); i += 2)
            m_column.add(
                MailBattlePropertyLegendCell::create(i / 2 % 2 == 1, records[i], i + 1 < records.size() ? records[i + 1] : nullptr), 0);
        showColumn();
        return true;
    }
};

// --- for game masters

EffectValues effectValuesOf(const Array* list) {
    EffectValues values;
    eachDictionary(list, [&](const Dictionary& entry) {
        for (const std::string& id : entry.allKeys()) values[toInt(id)] = entry.getDouble(id);
    });
    return values;
}

static std::string effectText(const EffectValues& values) {
    std::string text;
    int count = 0;
    for (auto [id, value] : values) text += fmt::format("{}--->{:.0f} \t\t {}", id, value, ++count % 3 == 0 ? "\n\n" : "");
    return text;
}

class MailBattleEffForGM : public PropertyWindow {
public:
    static MailBattleEffForGM* create(const EffectValues& attacker, const EffectValues& defender) {
        return make<MailBattleEffForGM>(attacker, defender);
    }
    using PropertyWindow::init;
    bool init(const EffectValues& attacker, const EffectValues& defender) {
        if (!loadColumn(lang("102271"))) return false;
        m_attText = effectText(attacker);
        m_defText = effectText(defender);
        auto* copy = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_blue.png"));
        copy->setName("m_copyBtn");
        copy->setPreferredSize({180, 60});
        CCCommonUtils::setButtonTitle(copy, lang("report_copy"));
        copy->addHandler(ControlEvent::touchUpInside, live([this](Ref*, ControlEvent) { onCopyClick(); }));
        m_column.add(copy);
        addValues("m_attText", m_attText, palette::red);
        addValues("m_defText", m_defText, {0x8f, 0xcb, 0xff});
        showColumn();
        return true;
    }

private:
    void addValues(const std::string& name, const std::string& text, Color3B colour) {
        if (text.empty()) return;
        CCLabelVQ* label = CCLabelVQ::create(text, 20, {m_column.width() - 20, 0});
        label->setName(name);
        label->setColor(colour);
        m_column.add(label, 16);
    }

    // The attacker's, the defender's, both, and again.
    void onCopyClick() {
        const std::pair<std::string, const char*> copies[] = {
            {m_attText, "Copy Att Eff"}, {m_defText, "Copy Def Eff"}, {m_attText + " \n\n " + m_defText, "Copy Both Att and Def Eff"}};
        const auto& [text, hint] = copies[m_copyCount++ % 3];
        CCDevice::clipboardSetText(text);
        toastText(hint);
    }

    std::string m_attText, m_defText;
    int m_copyCount = 0;
};

// Of a side's first army, as a fight's document lists them.
static EffectValues initialEffects(const Value& side) {
    EffectValues values;
    const Value& effects = side[0]["initEffect"];
    for (size_t i = 0; i < effects.size(); ++i) values[toInt(effects.keyAt(i))] = effects[i].asDouble();
    return values;
}

void viewBattleDetail(const std::string& document) {
    const Value fight = Value::parse(document);
    openEffectValues(initialEffects(fight["att"]), initialEffects(fight["def"]));
}

void openPropertyLegend() { openDialog(MailBattlePropertyLegendView::create(), true); }
void openEffectValues(const EffectValues& attacker, const EffectValues& defender) {
    openDialog(MailBattleEffForGM::create(attacker, defender), true);
}
