#pragma once
// The island: a second, smaller city with sites that are each kept for one kind of building. Its signboard leads back.
#include "DozizedoBaseScene.h"

class DozizedoSceneEx : public DozizedoBaseScene {
public:
    static constexpr int kSceneId = 13;
    static DozizedoSceneEx* create() { return createNode<DozizedoSceneEx>(); }
    bool init() override;
    void onEnter() override;

    static int typeOfSite(int site);  // 0: nothing can be built there
    std::string sitePicture(int site) const override;
    void signboardCallBack();

private:
    bool m_leaving = false;
};
