// Functions that the network client in the app's Java part calls. Dictionaries, lists and logins travel as addresses; each comes with a
// reference, which whoever gets it back gives up.
#include "Ext/net/JavaNet.h"
#include "Ext/net/binaryObject.h"
#include "app/jni_natives.h"
#include "controller/net/NetController.h"
#include "records/GlobalData.h"
#include <cstring>

static Dictionary* dictionary(jlong handle) { return fromHandle<Dictionary>(handle); }

JAVA_FUNCTION(jlong, org_ostrel_VQ_Net_nativeCCDictionary) { return toHandle(new Dictionary); }
JAVA_FUNCTION(jlong, org_ostrel_VQ_Net_nativeCCArray) { return toHandle(new Array); }
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeAddIntToCCDictionary, jlong target, jstring key, jint value) {
    dictionary(target)->set(fromJavaText(env, key), int(value));
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeAddStringToCCDictionary, jlong target, jstring key, jstring value) {
    dictionary(target)->set(fromJavaText(env, key), fromJavaText(env, value));
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeAddCCObjectToCCDictionary, jlong target, jstring key, jlong object) {
    dictionary(target)->setObject(CCSafeObject<Ref>::adopt(fromHandle<Ref>(object)), fromJavaText(env, key));
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeAddStringToCCArray, jlong target, jstring value) {
    fromHandle<Array>(target)->addObject(CCSafeObject<String>::adopt(new String(fromJavaText(env, value))));
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeAddCCObjectToCCArray, jlong target, jlong object) {
    fromHandle<Array>(target)->addObject(CCSafeObject<Ref>::adopt(fromHandle<Ref>(object)));
}

static void readInto(jlong target, const void* bytes, size_t size, Packing packing) {
    const auto read = readSecretObject({static_cast<const uint8_t*>(bytes), size}, packing);
    if (!read) return;
    for (auto& [key, value] : *read) dictionary(target)->setObject(value, key.view());
}
static void readInto(JNIEnv* env, jbyteArray data, jlong target, Packing packing) {
    std::vector<jbyte> bytes((env->GetArrayLength(data) + 15) / 16 * 16);  // whole blocks of the cipher
    env->GetByteArrayRegion(data, 0, env->GetArrayLength(data), bytes.data());
    readInto(target, bytes.data(), bytes.size(), packing);
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeConvertSFSObjectBinaryToCCDictionary, jbyteArray data, jlong target) {
    readInto(env, data, target, Packing::none);
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeConvertSFSObjectBinaryToCCDictionaryWithUnCompress, jbyteArray data, jlong target) {
    readInto(env, data, target, Packing::zlib);
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeConvertSFSObjectBinaryToCCDictionaryWithUnCompressByteBuffer, jobject buffer, jint size,
              jlong target) {
    if (size < 0 || env->GetDirectBufferCapacity(buffer) < size) return;
    std::vector<uint8_t> bytes((size_t(size) + 15) / 16 * 16);
    std::memcpy(bytes.data(), env->GetDirectBufferAddress(buffer), size);
    readInto(target, bytes.data(), bytes.size(), Packing::zlib);
}

JAVA_FUNCTION(jboolean, org_ostrel_VQ_Net_nativeIsForceMerge) { return g_is_force_merge; }
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeConnectMode, jstring mode) {
    onGameThread([text = fromJavaText(env, mode)] { GlobalData::shared()->connectMode = text; });
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeOnResponse, jlong reply) {
    onGameThread([held = CCSafeObject<Dictionary>::adopt(dictionary(reply))] { javaNet::onResponse(held); });
}
JAVA_FUNCTION(void, org_ostrel_VQ_Net_nativeDoLogin, jlong login) {
    onGameThread([login] { javaNet::doLogin(fromHandle<Ref>(login)); });
}
JAVA_FUNCTION(void, org_ostrel_VQ_NetAdvanced_nativeOnResponse, jlong reply) {
    onGameThread([held = CCSafeObject<Dictionary>::adopt(dictionary(reply))] { javaNet::onAdvancedResponse(held); });
}
JAVA_FUNCTION(jint, org_ostrel_VQ_Jni_nativeGetAppId) { return 0; }
