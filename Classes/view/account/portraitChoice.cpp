// The preset portraits side by side, for who uses a portrait card.
#include "accountWindows.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/items/ToolController.h"
#include "records/data.h"
#include "view/store/store.h"

class ChangePicCell : public LayoutCell<ChangePicCell> {
public:
    struct Portrait {
        std::string name;
        bool isChosen;
    };
    bool init() override { return load("ChangePicCell"); }
    void setData(const Portrait& portrait) {
        setName("portrait:" + portrait.name);
        icon(m_head, portrait.name + ".png", 116);
        m_selectNode->setVisible(portrait.isChosen);
    }

private:
    BIND_ALL(m_head, m_selectNode);
    CCSafeObject<Node> m_head, m_selectNode;
};

class ChangePicView : public PopupBaseView {
public:
    static ChangePicView* create() { return make<ChangePicView>(); }
    bool init() override {
        if (!load("ChangePicView")) return false;
        closeOutside(m_viewBg);
        m_grid.make(m_listContainer, {150, 150}, [this](int index) { showChosen(portraitNames[index]); }, {.columns = 4});
        showChosen("");
        return true;
    }

private:
    static constexpr const char* portraitNames[] = {"g044", "g026", "g061", "g062", "g063"};

    static std::string current() { return CCCommonUtils::splitString(player().getPic(), ".")[0]; }

    void showChosen(const std::string& name) {
        m_selected = name;
        std::vector<ChangePicCell::Portrait> portraits;
        const std::string marked = name.empty() && !player().isUseCustomPic() ? current() : name;
        for (const std::string portrait : portraitNames) portraits.push_back({portrait, portrait == marked});
        m_grid.show(portraits);
    }

    void onChangeClick() {
        const std::string chosen = m_selected;
        closeSelf();
        if (chosen.empty()) return;
        if (chosen == current()) {
            if (!player().isUseCustomPic()) return toast("105228");
            return void((new ChangePicCommand(chosen))->sendAndRelease());  // back from a photo of one's own, which is free
        }
        if (tools().getToolInfoById(itemIds::kPortraitCard).getCNT() > 0)
            return void(tools().useItemChnagePic(itemIds::kPortraitCard, chosen));
        Dictionary* params = Dictionary::create();
        params->set("pic", chosen);
        openUseTool("change.pic", params);
    }

    BIND_ALL(m_viewBg, m_listContainer, onChangeClick);
    CCSafeObject<Node> m_viewBg, m_listContainer;
    std::string m_selected;
    ListOf<ChangePicCell> m_grid;
};

PopupBaseView* openPortraitChoice() { return asDialog(ChangePicView::create()); }

extern const std::vector<WindowRow> portraitWindowRows = {{"ChangePicView", openPortraitChoice}};
