#include "LoadingScene.h"
#include "Ext/CCDevice.h"
#include "Ext/DebugHelper.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/ParticleController.h"
#include "controller/net/NetController.h"
#include "engine/host/files.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"

constexpr float kSparksEnd = 535;  // where the bar is nearly full, they go out

static std::vector<LoadingScene*> s_alive;  // a second one means that the first has leaked

static void reportOddity(const char* key, const char* what) {
    printDebugKeyInfo(key, true);
    printBackTraceTolog(what);
}

LoadingScene::LoadingScene() {
    s_alive.push_back(this);
    if (s_alive.size() > 1) {
        printDebugKeyInfo("LoadingSceneOOM", true);
        printRefDebugInfo(s_alive.front());
    }
    printDebugKeyValue("LOADINGCOMMAND", g_durloading_commandlist);
}

LoadingScene::~LoadingScene() {
    std::erase(s_alive, this);
    if (g_isInDataParsing) reportOddity("LoadingError3", "LoadingScene Should Not Destruct!");
    printDebugKeyInfo("LoadingScene", false);
}

bool LoadingScene::init() {
    if (!Layer::init()) return false;
    printDebugKeyInfo("LoadingScene", true);
    CCLabelVQ::initFont();  // the player may have chosen another language
    ParticleController::initParticle();
    draw();
    m_observers.on(notice::screenChanged, [this] {
        removeAllChildren();
        draw();
    });
    return true;
}

void LoadingScene::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_progressClip, m_progressEnd, m_percentLabel, m_tipsLabel, m_versionLabel, m_statusLabel, m_adviceNode, m_helpLabel,
                 m_fictionLabel, m_helpBtn, onGoToHelpShift, m_netPanel, m_wifi, m_wifiRed, m_arrow1, m_arrow1Red, m_internet, m_internetRed,
                 m_arrow2, m_arrow2Red, m_server, m_serverRed);
}

void LoadingScene::draw() {
    load("LoadingScene");
    m_barWidth = m_progressClip->getContentSize().width;
    m_versionLabel->setString(fmt::format("V {} ({})", CCDevice::getVersionName(), CCDevice::getVersionCode()));
    m_adviceNode->setVisible(GlobalData::shared()->publishRegion == "common");  // that store asks for it
    m_fictionLabel->setVisible(net().isChina() && !net().isIran());
    for (int part = 1; part <= 3; ++part)
        if (Node* sparks = ParticleController::createParticle("progress_particle" + std::to_string(part))) m_progressEnd->addChild(sparks);
    m_platformLogo = nullptr;
    if (FileUtils::getInstance().isFileExist("platform_logo.png")) {
        m_platformLogo = Sprite::create("platform_logo.png");
        m_platformLogo->setPosition(Vec2(getContentSize()) / 2);
        addChild(m_platformLogo);
    }
    update(0);
}

void LoadingScene::update(float) {
    const float width = m_barWidth * m_flow->progress();
    m_progressClip->setContentSize({width, m_progressClip->getContentSize().height});
    m_progressEnd->setPositionX(m_progressClip->getPositionX() + width);
    if (width > kSparksEnd) m_progressEnd->removeAllChildren();
    m_percentLabel->setString(m_flow->stageText());
    m_tipsLabel->setString(m_flow->tip());
    m_statusLabel->setString(m_flow->statusText());
    m_helpLabel->setVisible(m_flow->needsHelp());
    m_helpBtn->setVisible(m_flow->needsHelp());
    if (m_platformLogo) m_platformLogo->setVisible(m_flow->showsLogo());
    showChecks();
}

void LoadingScene::showChecks() {
    m_netPanel->setVisible(m_flow->showsChecks());
    const LoadingFlow::Checks& checks = m_flow->checks();
    // clang-format off
    const struct { Node *good, *bad; bool passed; } rows[] = {
        {m_wifi, m_wifiRed, checks.network},     {m_arrow1, m_arrow1Red, checks.network}, {m_internet, m_internetRed, checks.network},
        {m_arrow2, m_arrow2Red, checks.socket}, {m_server, m_serverRed, checks.server},
    };
    // clang-format on
    for (auto& row : rows) {
        row.good->setVisible(row.passed);
        row.bad->setVisible(!row.passed);
    }
}

void LoadingScene::onEnter() {
    Layer::onEnter();
    Director::getInstance()->setAnimationInterval(1 / 60.);
    g_isInLoadingScene = true;
    m_flow->start();
    scheduleUpdate();
}

void LoadingScene::onExit() {
    unscheduleUpdate();
    m_flow->stop();
    g_isInLoadingScene = false;
    Director::getInstance()->setAnimationInterval(0.025);
    if (GlobalData::shared()->initParseBusy) reportOddity("LoadingError2", "LoadingScene Should Not Removed!");
    Layer::onExit();
}
