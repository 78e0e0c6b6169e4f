#pragma once
// The island: a second, smaller city with sites that are each kept for one kind of building. Its signboard leads back.
#include "DozizedoBaseScene.h"

class SpeBuild;

class DozizedoSceneEx : public DozizedoBaseScene {
public:
    static DozizedoSceneEx* create() { return createNode<DozizedoSceneEx>(); }
    bool init() override;
    void onEnter() override;

    static int typeOfSite(int site);  // 0: nothing can be built there
    std::string sitePicture(int site) const override;
    SpeBuild* getSignBoard() const { return m_signBoard; }
    void signboardCallBack();

private:
    SpeBuild* m_signBoard = nullptr;  // its anchor holds it
    bool m_leaving = false;
};
