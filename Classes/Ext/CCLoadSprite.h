#pragma once
// The one place that loads and frees sprite sheets. A sheet is shared: it goes when its last holder is gone. Windows bind the sheets
// they need to their own life (`autoDo...`), the scene controller loads and frees those of a scene.
#include "engine/base/values.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/sprite.h"

// Holders by sheet. May be asked from any thread.
class ResourceUsedController : public Ref {
public:
    static ResourceUsedController* getInstance();
    int addRetainCount(const std::string& path);  // the new count
    int releaseCount(const std::string& path);    // 0: nobody holds it
    int countOf(const std::string& path);
    size_t shareCount();  // of all sheets together
    void releasePool();

private:
    std::mutex m_mutex;
    std::map<std::string, int> m_counts;
};

enum CCLoadSpriteType { kSpriteDefault = 0, kSpriteIcon = 5 };  // those that have a default picture

class CCLoadSprite {
public:
    // --- one sheet
    static void doLoadResource(const std::string& path, bool counted);
    static void doReleaseResource(const std::string& path, bool counted);
    static void doReleaseResource(const char* format, int index, bool counted) { doReleaseResource(sheetPath(format, index), counted); }
    static void autoDoResource(const std::string& path, bool load);
    static std::string sheetPath(std::string_view format, int index);  // puts the number in place of "%d"
    static std::vector<std::string> series(const std::string& base);   // the base sheet, then 1, 2, 3... while there is one

    // --- families: true loads, false frees
    static void doResourceByCommonIndex(int index, bool load) { use("Common/Common_%d.plist", index, load); }
    static void doResourceByDozizedoIndex(int index, bool load) { use("Dozizedo/Dozizedo_%d.plist", index, load); }
    static void doResourceByGeneralIndex(int index, bool load) { use("General/General_%d.plist", index, load); }
    static void doResourceByPathIndex(const char* format, int index, bool load) { use(format, index, load); }
    static void doResource_ItemIcon(bool load) { useSeries("Item_Icon/Item_Icon", load); }

    // --- for the life of a node
    static void autoDoResourceByCommonIndex(int index, Node* node) { bind("Common/Common_%d.plist", index, node); }
    static void autoDoResourceByDozizedoIndex(int index, Node* node) { bind("Dozizedo/Dozizedo_%d.plist", index, node); }
    static void autoDoResourceByWorldIndex(int index, Node* node) { bind("World/World_%d.plist", index, node); }
    static void autoDoResourceByGeneralIndex(int index, Node* node) { bind("General/General_%d.plist", index, node); }
    static void autoDoWorldGuildByIndex(int index, Node* node) { bind("World/World_guideManga_new_%d.plist", index, node); }
    static void autoDoResourceByPath(const std::string& path, Node* node) { bind({path}, node); }
    static void autoDoResourceScienceIcon(Node* node) { bind({"Science_Icon/Science_Icon.plist"}, node); }
    static void autoDoResourceEquipIcon(Node* node) { bind(series("Equip_Icon/Equip_Icon"), node); }
    static void autoDoResourceItemIcon(Node* node);
    static void autoDoResourceOfficerResource(Node* node) { bind(series("OfficerResource/OfficerResource"), node); }

    // --- pictures. A missing one shows the type's default, else white.
    static SpriteFrame* getSF(const std::string& name);  // null when there is none
    static SpriteFrame* getWhiteSpriteFrame();
    static const char* getDefaultSpName(int type);
    static SpriteFrame* loadResource(const std::string& name, int type = 0);
    static Sprite* createSprite(const std::string& name) { return Sprite::createWithSpriteFrame(loadResource(name)); }
    static Sprite* createSprite(const std::string& name, bool useFlagDefault, int type = 0);
    static Scale9Sprite* createScale9Sprite(const std::string& name) { return Scale9Sprite::createWithSpriteFrame(loadResource(name)); }
    static Sprite* createSpriteWithDefault(const std::string& name, const std::string& defaultName);
    static bool setTexture(Sprite* sprite, const std::string& name);
    static SpriteFrame* loadNationalFlag(const std::string& code, Node* node);  // null when there is none

    // Icon sheets are loaded when first asked for, and live as long as the window that is on top. A toast that takes this place gives it
    // back by its end.
    static void setLoadResourceNode(Node* node);
    static void clearLoadResourceNode(Node* node);
    static Node* getLoadResourceNode();
    static bool dynamicLoadResource(const std::string& name);

    // --- scenes
    static void loadResourceBySceneId(int sceneId, Dictionary* battle = nullptr);
    static void releaseResourceBySceneId(int sceneId, Dictionary* battle = nullptr);
    static int m_currentResourceSceneId;
    static void loadCommonResource();
    static void prepareDozizedoResourceCacheWhenLoading();
    static void giveupDozizedoResourceCacheWhenLoading();

    // --- in the background. The callback always comes, on a later frame; its object is the texture, or null.
    static void doLoadResourceAsync(const char* format, CallFunc* callback, int index);
    static void autoDoLoadResourceAsync(const char* format, CallFunc* callback, int index,
                                        Node* node = nullptr);  // null: the callback's target

    // --- for features to come; nobody uses these yet
    static void doLoadResource(const char* format, int index, bool counted) { doLoadResource(sheetPath(format, index), counted); }
    static void doResourceByWorldIndex(int index, bool load) { use("World/World_%d.plist", index, load); }
    static void doResourceByWorldGuildIndex(int index, bool load) { use("World/World_guideManga_new_%d.plist", index, load); }
    static void doResourceByPathName(const std::string& path, bool load) { autoDoResource(path, load); }
    static void doResource_DynamicImg(bool load) { autoDoResource("Dynamic_Img/Dynamic_Img.plist", load); }
    static void doResource_ScienceIcon(bool load) { autoDoResource("Science_Icon/Science_Icon.plist", load); }
    static void doResource_ScienceIconMain(bool load) { autoDoResource("Science_Icon_Main/Science_Icon_Main.plist", load); }
    static void doResource_EquipIcon(bool load) { useSeries("Equip_Icon/Equip_Icon", load); }
    static void doResource_WorldRes(bool load) { useSeries("World_res/World_res", load); }
    static void doResource_Update_Missile(bool load) { useSeries("Update_Missile/Update_Missile", load); }
    static void doResource_OfficerResource(bool load) { useSeries("OfficerResource/OfficerResource", load); }
    static void doResource_AllianceScienceResource(bool load) { useSeries("Alliance_Science/Alliance_Science", load); }
    static void autoDoResourceByPathIndex(const char* format, int index, Node* node) { bind(format, index, node); }
    static void autoDoResourceByPathName(const std::string& path, Node* node) { bind({path}, node); }
    static void autoDoResourceDynamicImg(Node* node) { bind({"Dynamic_Img/Dynamic_Img.plist"}, node); }
    static void autoDoResourceWorldRes(Node* node) { bind(series("World_res/World_res"), node); }
    static void autoDoResourceUpdateMissile(Node* node) { bind(series("Update_Missile/Update_Missile"), node); }
    static Sprite* onCreateSprite(const std::string& name, int type);
    static Size getSpriteSize(const char* format, int index, const std::string& frameName);
    static void releaseCommonResourceForWorld();
    static void releaseCommonResourceForBattle() {}  // battles need them all

private:
    static void use(const char* format, int index, bool load) { autoDoResource(sheetPath(format, index), load); }
    static void useSeries(const std::string& base, bool load);
    static void bind(const char* format, int index, Node* node) { bind({sheetPath(format, index)}, node); }
    static void bind(const std::vector<std::string>& paths, Node* node);
};

// Loads sheets one a frame; "spriteLoadComplete" tells the end.
class FrameSpriteLoader : public Ref {
public:
    static FrameSpriteLoader* getInstance();
    void addToLoadArr(const std::string& path) { m_paths.push_back(path); }
    void start();
    void update(float);

    // --- for features to come; nobody uses these yet
    void removeAll() { m_paths.clear(); }

private:
    std::vector<std::string> m_paths;
};
