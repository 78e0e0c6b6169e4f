#include "UpdatePopUp.h"
#include "controller/core/SceneController.h"
#include "records/download/notices.h"

void UpdatePopUp::bindLayout(const Layout& layout) {
    using W = UpdatePopUp;
    BIND_MEMBERS(m_CompleteNode, m_CompleteText1, m_CompleteText2, m_Loading, m_LoadingNode, m_Progress, m_ProgressNode, m_Title,
                 m_UnCompleteNode, m_infobtnTxt, m_showSpr, onCloseClick);
    static constexpr Binding<W> table[] = {
        {"onAccelerateClick", &W::onCloseClick},
    };
    layout.bind(*this, table);
}

static CCLabelVQ* smallLabel(Node* parent, const char* name, const std::string& text) {
    CCLabelVQ* label = CCLabelVQ::create(text, 18);
    label->setName(name);
    label->setAnchorPoint(kAnchorMiddle);
    parent->addChild(label);
    return label;
}

bool UpdatePopUp::init(int targetIndex, int, DownLoadType type, std::function<bool()> onDone) {
    m_targetIndex = targetIndex;
    m_downloadType = type;
    m_onDone = std::move(onDone);
    const bool isLaunchCentre = type == kLaunchCentrePacks;
    if (isLaunchCentre) CCLoadSprite::autoDoResourceByCommonIndex(16, this);
    if (!load("UpdatePopUp", {common(15)})) return false;
    m_fileCount = supportPacks().getNeedDownLoadFileNume(type);
    m_Title->setString(lang(isLaunchCentre ? "171738" : "190000"));
    m_Loading->setString(lang("190003"));
    m_showSpr->setVisible(isLaunchCentre);
    m_percentLabel = smallLabel(m_ProgressNode, "m_percentLabel", lang("190003"));
    m_sizeLabel = smallLabel(m_LoadingNode, "m_sizeLabel", "");
    m_CompleteText1->setString(lang("190006"));
    m_CompleteText2->setString(lang("190007"));
    m_infobtnTxt->setString(lang("190008"));
    m_CompleteNode->setVisible(false);
    m_UnCompleteNode->setVisible(false);
    m_observers.on(notice::supportPacksCame, [this] { onUpdateFinish(); });
    m_watch.every(0.5f, [this] { watchQueue(); });
    return true;
}

void UpdatePopUp::onUpdateState(float percent, double totalBytes, double receivedBytes) {
    if (m_lastPercent == percent) return;
    m_lastPercent = percent;
    m_CompleteNode->setVisible(false);
    m_UnCompleteNode->setVisible(true);
    m_Loading->setString(lang("190003"));
    m_percentLabel->setString(fmt::format("{:.2f}%", percent));
    m_Progress->setScaleX(percent / 100);
    const auto megabytes = [](double bytes) { return std::max(bytes, 0.) / (1 << 20); };
    const int fileIndex = std::max(1, std::min(m_fileCount - supportPacks().getLastNum() + 1, m_fileCount));
    m_sizeLabel->setString(
        fmt::format("{:.2f}MB/{:.2f}MB ({}/{})", megabytes(receivedBytes), megabytes(totalBytes), fileIndex, m_fileCount));
}

void UpdatePopUp::onUpdateFinish() {
    // A small pack is all there with its first report.
    m_lastPercent = 0;
    if (supportPacks().getNeedDownLoadFileNume(m_downloadType) > 0) return;
    m_watch.stop();
    m_CompleteNode->setVisible(true);
    m_UnCompleteNode->setVisible(false);
    m_Progress->setScaleX(1);
    m_percentLabel->setString(lang("190002"));
}

// Nobody tells of a pack that was given up.
void UpdatePopUp::watchQueue() {
    if (supportPacks().isDownLoading()) return;
    if (supportPacks().getNeedDownLoadFileNume(m_downloadType) == 0) return onUpdateFinish();
    m_UnCompleteNode->setVisible(true);
    m_Loading->setString(lang("88400003"));
    m_Progress->setScaleX(0);
    m_percentLabel->setString("");
    m_sizeLabel->setString("");
}

void UpdatePopUp::onCloseClick() {
    closeSelf();
    if (supportPacks().getNeedDownLoadFileNume(m_downloadType) > 0) return;
    if (m_targetIndex == -1 && m_downloadType == kIslandPacks) sceneSwitch().gotoScene(kIslandScene);
    if (m_onDone) m_onDone();
}
