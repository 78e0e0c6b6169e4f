#pragma once
// One building of the city on screen, or one empty site. It keeps the building's id and looks the record up each time: records come and
// go. The actor itself is an unseen node of the building's size; what is seen hangs in the city's layers, and goes with `onBuildDelete`.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "Ext/GUI/VQSkeleton.h"
#include "records/buildingTypes.h"

class DozizedoBaseScene; class FunBuildInfo;

class FunBuild : public CCAniNode, public LayoutView {
public:
    static FunBuild* create(DozizedoBaseScene& city, int idOrSite);
    void setNamePos(Vec2 corner, int z);  // puts it on the map
    void onBuildDelete();

    bool isSite() const { return m_buildId <= 1000; }
    int getBuildId() const { return m_buildId; }
    int getType() const { return isSite() ? 0 : buildingIds::typeOf(m_buildId); }
    int getSite() const { return buildingIds::placeOf(m_buildId); }
    int getCurPos() const;                // the site, when buildings can move to and from it; else -1
    FunBuildInfo* info() const;           // null: a site, or it is gone
    std::string getUUID() const;
    bool isOutdated() const;              // the record is gone, or has another level than is shown

    // On the map.
    Vec2 corner() const { return m_corner; }
    Vec2 centre() const { return m_corner + Vec2(getContentSize()) / 2; }
    Vec2 getTDNodeOffset() const { return m_corner + (m_heroNode ? m_heroNode->getPosition() : Vec2()); }
    int depth(int n = 0) const { return m_depth + n; }  // in the city's node of buildings; the picture has 10
    Node* touchArea() const;
    void addFunBuildNode(Node* node);     // a mark at its foot, over all buildings

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

    void setGary();
    void setWhite();
    void playShadow();
    void stopShadow();
    void onOpenLock();
    void playOpenLock();
    void showTileWithoutBuild();
    void showTmpBuild(int type);
    void hideTmpBuild();
    void runBuildSpine(const std::string& animation);

private:
    FunBuild(DozizedoBaseScene& city, int idOrSite) : m_city(city), m_buildId(idOrSite) {}
    void bindLayout(const Layout& layout) override;
    void initSite();
    void initBuilding();
    void placeSite();
    void placeBuilding();
    template <class T> T* put(T* node, Node* layer, Vec2 place, int z);  // `place` counts from the corner
    void unLockTile(int site);            // -1: only a zone may have changed
    void showSkin(const std::string& skin);
    void showLevel(bool shown);
    void tint(Color3B color, const char* wallNotice);
    Node* picture() const;                // what takes tints: the skeleton, the sprite or the ground

    DozizedoBaseScene& m_city;
    const int m_buildId;
    int m_level = 0, m_zOrder = 0, m_depth = 0;
    Vec2 m_corner;
    bool m_lockCanOpen = false;

    // Of the layout; null where a type has none.
    CCSafeObject<Node> m_layoutNode, m_touchNode, m_lvNode, m_fireNode, m_heroNode, m_bloodNode;
    CCSafeObject<Sprite> m_spr, m_lvBG, m_arrSpr, m_door;

    CCSafeObject<Node> m_upNode, m_centerNode;  // for effects, at the corner and in the middle
    CCSafeObject<Sprite> m_tileSpr, m_tileFrame, m_lockSpr;
    CCSafeObject<CCLabelVQBMFont> m_lvLabel;
    CCSafeObject<VQSkeletonAnimation> m_spine;
    CCSafeObject<Node> m_preview;
    std::vector<CCSafeObject<Node>> m_sprites;  // all that was put into the city's layers
    Observers m_observers{this};
};

template <class T> T* FunBuild::put(T* node, Node* layer, Vec2 place, int z) {
    m_sprites.emplace_back(node);
    node->removeFromParentAndCleanup(false);
    node->setPosition(m_corner + place);
    layer->addChild(node, z);
    return node;
}
