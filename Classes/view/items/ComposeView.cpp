// Fusing: an item's recipes, one at a time.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "controller/items/ToolController.h"
#include "itemWindows.h"
#include "records/items/notices.h"
#include "view/kit/kit.h"
#include "view/store/store.h"

class ComposeView : public PopupBaseView {
public:
    static ComposeView* create(int itemId) { return make<ComposeView>(itemId); }
    using PopupBaseView::init;
    bool init(int itemId) {
        m_itemId = itemId;
        m_recipes = tool(itemId).getRecipes();
        if (m_recipes.empty() || !load("QJComposeMaterial", {itemIcons()})) return false;
        closeOutside(m_bg);
        m_observers.on(notice::toolUseSent, [this](CommandBase* request) { request->busy(m_fuseBtn); });
        m_observers.on(notice::toolsChanged, [this] { onShown(); });
        m_observers.on(notice::toolsComposed, [this] { showFused(); });
        return true;
    }
    void onShown() override { setviewByType(m_shown); }

private:
    BIND_ALL(m_bg, m_picNode, m_target, m_numText, m_targetdes, m_materialposNode, m_leftBtn, m_rightBtn, m_fuseBtn,
             onLeftBtnClick, onRightBtnClick, onClickFuseBtnClick);
    static const ToolInfo& tool(int id) { return tools().getToolInfoById(id); }

    void setviewByType(int index) {
        if (index < 0 || index >= int(m_recipes.size())) return;
        m_shown = index;
        const ToolInfo::Recipe& recipe = m_recipes[index];
        ItemCell::in(m_picNode, Reward::item(recipe.target), 132, {.counted = false, .tip = false});
        m_target->setString(tool(recipe.target).getName());
        m_targetdes->setString(lang(tool(recipe.target).description));
        m_numText->setString(CC_ITOA(tool(recipe.target).getCNT()));
        m_leftBtn->setVisible(index > 0);
        m_rightBtn->setVisible(index + 1 < int(m_recipes.size()));

        m_materialposNode->removeAllChildren();
        const float step = std::min(160.f, (m_bg->getContentSize().width - 40) / float(recipe.materials.size()));
        float x = -step * float(recipe.materials.size() - 1) / 2;
        for (auto [id, needed] : recipe.materials) {
            ItemCell* material = ItemCell::create(Reward::item(id), 96, {.counted = false});
            material->setPosition(x, 20);
            x += step;
            m_materialposNode->addChild(material);
            const int held = tool(id).getCNT();
            addText(material, "m_countLabel", {0, -66}, {.font = 22, .color = held < needed ? palette::red : palette::bone, .anchor = 0.5f})
                ->setString(fmt::format("{}/{}", held, needed));
        }
    }

    void showFused() {
        setviewByType(m_shown);
        ParticleController::burst(m_picNode, "daojuhecheng_", 3, {}, 100);
        // Over the materials, which are made anew when the server tells what is left of them.
        for (Node* material : m_materialposNode->getChildren()) {
            const Vec2 place = m_materialposNode->getPosition() + material->getPosition();
            for (const char* name : {"daojuhecheng_3", "daojuhecheng_4"})
                if (Node* sparks = ParticleController::createParticle(name, place, 0, nullptr, true)) m_bg->addChild(sparks, 100);
        }
    }

    void onLeftBtnClick() { setviewByType(m_shown - 1); }
    void onRightBtnClick() { setviewByType(m_shown + 1); }
    void onClickFuseBtnClick() {
        const ToolInfo::Recipe& recipe = m_recipes[m_shown];
        if (std::ranges::any_of(recipe.materials, [](auto& need) { return tool(need.first).getCNT() < need.second; }))
            return tell("104962");
        openToolFuseSelect(m_itemId, std::to_string(recipe.target), m_shown);
    }

    CCSafeObject<Node> m_bg, m_picNode, m_materialposNode;
    CCSafeObject<CCLabelVQ> m_target, m_numText, m_targetdes;
    CCSafeObject<ControlButton> m_leftBtn, m_rightBtn, m_fuseBtn;
    std::vector<ToolInfo::Recipe> m_recipes;
    int m_itemId = 0, m_shown = 0;
    Observers m_observers{this};
};

PopupBaseView* openFusion(int itemId) { return asDialog(ComposeView::create(itemId)); }
