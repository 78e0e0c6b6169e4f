#pragma once
// The sciences of one field as a tree. A panel.
#include "researchParts.h"

class ScienceCell;

class ScienceView : public PopupBaseView {
public:
    static constexpr int kAtTop = 1;  // in place of an offset
    // `focusId` is centred; the hand points at `handId`, and with `handOpens` its popup follows. -1: none.
    static ScienceView* create(int instituteId, int fieldId, int savedOffsetY, int focusId, int handId, bool handOpens) {
        return make<ScienceView>(instituteId, fieldId, savedOffsetY, focusId, handId, handOpens);
    }
    using PopupBaseView::init;
    bool init(int instituteId, int fieldId, int savedOffsetY, int focusId, int handId, bool handOpens);
    void onShown() override;

    Node* getGuideNode(int scienceId) const;
    int fieldId() const { return m_categoryId; }

    // --- for features to come; nobody uses these yet
    void setAttentionTo(int scienceId);  // scrolls to it, and its cell flashes

private:
    void bindLayout(const Layout& layout) override;
    void updateInfo();
    void addLines(const ScienceItemInfo& science, int lastRow);
    void refreshCells();
    void pointAt(int scienceId, bool centres);
    void scrollTo(float offsetY);
    ScienceCell* cellOf(int scienceId) const;

    int m_buildingId = 0, m_categoryId = 0, m_savedOffsetY = kAtTop, m_focusId = -1, m_handId = -1;
    bool m_handFlag = false;
    std::map<int, ScienceCell*> m_cells;  // children of the list
    CCSafeObject<ScrollView> m_scrollView;
    CCSafeObject<Node> m_infoList, m_bottomNode, m_chiLun1, m_chiLun2;
    CCSafeObject<CCLabelVQ> m_desLabel;
    Timer m_tick{this};
    Observers m_observers{this};
};
