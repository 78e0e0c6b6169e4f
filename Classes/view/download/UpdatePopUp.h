#pragma once
// Shows how far the packs of an area have come, and leads there once all are in place. Closing it doesn't stop them.
#include "Ext/GUI/WindowKit.h"
#include "controller/download/DynamicResourceController.h"

class UpdatePopUp : public PopupBaseView {
public:
    // `targetIndex` -1: the area itself is wanted. `onDone` runs when a button is pressed and nothing is missing.
    static UpdatePopUp* create(int targetIndex, int targetValue, DownLoadType type, std::function<bool()> onDone = nullptr) {
        return make<UpdatePopUp>(targetIndex, targetValue, type, std::move(onDone));
    }
    using PopupBaseView::init;
    bool init(int targetIndex, int targetValue, DownLoadType type, std::function<bool()> onDone);
    void onUpdateState(float percent, double totalBytes, double receivedBytes);
    void onUpdateFinish();

private:
    void bindLayout(const Layout& layout) override;
    void watchQueue();
    void onCloseClick();

    float m_lastPercent = 0;
    int m_fileCount = 0, m_targetIndex = -1;
    DownLoadType m_downloadType = kIslandPacks;
    std::function<bool()> m_onDone;

    CCSafeObject<CCLabelVQ> m_Title, m_CompleteText1, m_CompleteText2, m_infobtnTxt, m_Loading, m_percentLabel, m_sizeLabel;
    CCSafeObject<Node> m_Progress, m_ProgressNode, m_CompleteNode, m_UnCompleteNode, m_LoadingNode, m_showSpr;
    Observers m_observers{this};
    Timer m_watch{this};
};
