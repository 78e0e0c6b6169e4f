// Functions that the app's Java part calls: links, the network and the social network's answer.
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "app/jni_natives.h"
#include "engine/host/settings.h"
#include "records/core/notices.h"
#include "records/social/notices.h"

JAVA_FUNCTION(void, org_ostrel_VQ_VQ_onGetBranchLinkData, jstring data) {
    onGameThread([text = fromJavaText(env, data)] {
        g_theBranchLinkData = text;
        if (text.size() > 250) return;  // not one of ours
        postNotification("BranchLinkData");
        UserDefault::getInstance().setStringForKey("BranchLinkData", text);
        UserDefault::getInstance().flush();
    });
}
JAVA_FUNCTION(void, org_ostrel_VQ_VQ_nativeNetworkAvailable) {
    onGameThread([] { postNotification(notice::networkThere); });
}
JAVA_FUNCTION(void, org_orlix_ext_CppCallJava_onBranchLinkUrlCreated, jstring link) {
    onGameThread([text = fromJavaText(env, link)] {
        g_theBranchLinkUrl = text;
        postNotification(notice::inviteLinkCame);
    });
}
JAVA_FUNCTION(void, org_orlix_lib_OrlixRenderer_FBLikeResult, jint result) {
    onGameThread([result] {
        g_nFBLikeResult = result;
        postNotification(notice::networkLiked);
    });
}
