#pragma once
// The institute's page: the fields as tiles, four to a row, and what is being researched. A panel.
#include "engine/scene/nine_slice.h"
#include "researchParts.h"

class ScienceListViewItemEx;

class ScienceListViewEx : public ScienceFieldsPage {
public:
    static ScienceListViewEx* create(int instituteId) { return make<ScienceListViewEx>(instituteId); }
    using PopupBaseView::init;
    bool init(int instituteId);

    void setScienceID(int scienceId) { m_handId = scienceId; }  // the hand points at it in the next tree
    void playClose(int fieldId, bool justClose, bool force, int focusId);
    Node* getGuideNode(int fieldId);  // null while the page fades in
    void onBtnMaxDescriptionClick(const std::string& name, const std::string& bonuses, bool isFull, Node* anchor);

private:
    struct Panel {
        CCSafeObject<Node> node;
        CCSafeObject<CCLabelVQ> name, tips, time;
        CCSafeObject<Scale9Sprite> bar;
        int scienceId = 0;
        void show(const ScienceItemInfo& science, float y, float nameY);
    };
    void bindLayout(const Layout& layout) override;
    void refresh() override;
    void addTiles();
    void openDetails(const Panel& panel);
    void OnDetailsClick2() { openDetails(m_panels[0]); }
    void OnDetailsClick3() { openDetails(m_panels[1]); }

    int m_handId = -1;
    std::vector<ScienceListViewItemEx*> m_tiles;  // children of the list
    Panel m_panels[2];
    CCSafeObject<Node> m_ResearchNode3, m_desNode, m_desBG, m_laboratory;
    CCSafeObject<CCLabelVQ> m_des1, m_des2, m_des3;
};
