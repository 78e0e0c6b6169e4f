#pragma once
// The map of a chapter of the last line, with its stages. Battles lie over it.
#include "StageScene.h"
#include "controller/stages/TDGameController.h"
#include "engine/ui/scroll_view.h"
#include "view/kit/kit.h"

class TDStageSelectFrameView;

class TDStageSelectScene : public StageScene {
public:
    TDStageSelectScene();
    ~TDStageSelectScene() override;
    static TDStageSelectScene* create() { return createNode<TDStageSelectScene>(); }
    static TDStageSelectScene* getInstance();  // null: another scene is shown
    static bool open();                        // from the city; false: it has said why not
    static void open(int stage);               // and its window, unless it is locked
    bool init() override;

    int chapter() const { return m_chapter; }
    void changeChapter(int chapter);
    void setScenePosByStage(int stage);  // its number in the chapter comes into sight

    void startChangeChapter(int chapter);  // behind clouds

    void initGame(const StageConfig& stage);
    void exitFight() override;
    Node* getGuideNode(const std::string& name);  // for the tutorial: a stage's number, or "leader"; null: it isn't there
    static void closeSelf();                      // back to the city

private:
    void refreshView();
    void showWantedStage();
    int m_chapter = 1;
    CCSafeObject<ScrollView> m_scrollView;
    std::map<int, CCSafeObject<Node>> m_cells;  // by stage number
    CCSafeObject<TDStageSelectFrameView> m_frame;
    Observers m_observers{this};
    Timer m_jump{this};
};
