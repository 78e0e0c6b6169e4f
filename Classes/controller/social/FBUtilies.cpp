#include "FBUtilies.h"
#include "Ext/javaMethods.h"
#include "controller/core/GameController.h"

constexpr JavaMethod kShowLike{java::facebook::kClass, "showLike", "()V"};
constexpr JavaMethod kPublishFeed{
    java::facebook::kClass, "publishFeedDialog",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;)V"};

void FBUtilies::fbLike() { JavaBridge::getInstance().run(kShowLike); }

void FBUtilies::fbPublishFeedDialog(const std::string& name, const std::string& caption, const std::string& description,
                                    const std::string& link, const std::string& picture, int flag, const std::string& ref) {
    JavaBridge::getInstance().run(kPublishFeed, name, caption, link, description, picture, flag, ref);
    GameController::getInstance()->callJWApi(ref.empty() ? "action=publish_feed" : "action=publish_feed." + ref);
}
