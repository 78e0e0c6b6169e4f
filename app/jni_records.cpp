// What the Java module fetches in bulk: lines, lords, mails and its own texts, each an array of Java's records.
#include "Ext/LocalTextController.h"
#include "Ext/utils/textUtils.h"
#include "app/jni_natives.h"
#include "controller/chat/ChatController.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "records/chat/ChatMailInfo.h"

namespace {
// A field of a Java record, and what it gets; nothing leaves it as Java made it.
using RecordValue = std::variant<std::monostate, bool, int, std::string>;
template <class T> struct RecordField {
    const char* name;
    RecordValue (*of)(const T& entry);
};
const char* typeOf(const RecordValue& value) {
    constexpr const char* types[] = {"", "Z", "I", "Ljava/lang/String;"};
    return types[value.index()];
}

template <class T> jobject recordOf(JNIEnv* env, jclass type, jmethodID constructor, std::span<const RecordField<T>> fields,
                                    const T& entry) {
    const jobject record = env->NewObject(type, constructor);
    for (const RecordField<T>& field : fields) {
        const RecordValue value = field.of(entry);
        const jfieldID id = value.index() && !env->ExceptionCheck() ? env->GetFieldID(type, field.name, typeOf(value)) : nullptr;
        if (!id) continue;
        if (auto* flag = std::get_if<bool>(&value)) env->SetBooleanField(record, id, *flag);
        else if (auto* number = std::get_if<int>(&value)) env->SetIntField(record, id, *number);
        else env->SetObjectField(record, id, static_cast<jobject>(toJavaText(env, std::get<std::string>(value))));
    }
    return env->ExceptionCheck() ? nullptr : record;
}

// Null, with Java's error pending, where the class lacks a field. Entries of another kind leave their place empty.
template <class T, size_t N>
jobjectArray recordsOf(JNIEnv* env, const char* className, const char* elementClass, const RecordField<T> (&fields)[N],
                       const Array* batch) {
    const jclass type = batch ? env->FindClass(className) : nullptr;
    const jmethodID constructor = type ? env->GetMethodID(type, "<init>", "()V") : nullptr;
    const jclass element = constructor ? env->FindClass(elementClass) : nullptr;
    const jobjectArray records = element ? env->NewObjectArray(jsize(batch->count()), element, nullptr) : nullptr;
    for (size_t i = 0; records && i < batch->count() && !env->ExceptionCheck(); ++i) {
        auto* entry = dynamic_cast<T*>(batch->objectAtIndex(i));
        if (!entry || env->PushLocalFrame(64) != 0) continue;
        if (const jobject record = recordOf<T>(env, type, constructor, fields, *entry))
            env->SetObjectArrayElement(records, jsize(i), record);
        env->PopLocalFrame(nullptr);
    }
    return records;
}
constexpr const char* kAnyObject = "java/lang/Object";

// --- lines

template <auto member> RecordValue memberOf(const ChatMailInfo& line) { return line.*member; }
using Line = ChatMailInfo;
constexpr RecordField<Line> lineFields[] = {
    {"isNewMsg", memberOf<&Line::isNewMsg>},
    {"isSelfMsg", memberOf<&Line::isSelfMsg>},
    {"channelType", memberOf<&Line::channelType>},
    {"sequenceId", memberOf<&Line::sequenceId>},
    {"lastUpdateTime", memberOf<&Line::lastUpdateTime>},
    {"post", memberOf<&Line::post>},
    {"gmod", memberOf<&Line::gmod>},
    {"headPicVer", memberOf<&Line::headPicVer>},
    {"mailId", memberOf<&Line::mailId>},
    {"vip", memberOf<&Line::vip>},
    {"createTime", memberOf<&Line::createTime>},
    {"uid", memberOf<&Line::uid>},
    {"name", memberOf<&Line::name>},
    {"asn", memberOf<&Line::asn>},
    {"msg", memberOf<&Line::msg>},
    {"translateMsg", memberOf<&Line::translateMsg>},
    {"headPic", memberOf<&Line::headPic>},
    {"originalLang", memberOf<&Line::originalLang>},
    {"attachmentId", [](const Line& line) { return line.attachmentId.empty() ? RecordValue() : line.attachmentId; }},
    {"sendLocalTime", [](const Line& line) { return RecordValue(toInt(line.sendLocalTime)); }},
};

// --- lords and mails come as dictionaries

template <size_t N> struct Key {
    char text[N];
    constexpr Key(const char (&name)[N]) { std::copy_n(name, N, text); }
};
template <Key key> RecordValue numberAt(const Dictionary& entry) { return entry.getInt(key.text); }
template <Key key> RecordValue textAt(const Dictionary& entry) { return entry.getString(key.text); }
template <Key key> RecordValue numberIfAt(const Dictionary& entry) { return entry.has(key.text) ? numberAt<key>(entry) : RecordValue(); }
template <Key key> RecordValue textIfAt(const Dictionary& entry) { return entry.has(key.text) ? textAt<key>(entry) : RecordValue(); }

constexpr RecordField<Dictionary> userFields[] = {
    {"allianceRank", numberIfAt<"allianceRank">},
    {"allianceId", textIfAt<"allianceId">},
    {"asn", textIfAt<"asn">},
    {"lang", textIfAt<"lang">},
    {"uid", textAt<"uid">},
    {"userName", textAt<"userName">},
    {"headPic", textAt<"headPic">},
    {"headPicVer", numberAt<"headPicVer">},
    {"mGmod", numberAt<"mGmod">},
    {"lastUpdateTime", numberIfAt<"lastUpdateTime">},
    {"vipLevel", numberAt<"vipLevel">},
    {"svipLevel", numberIfAt<"svipLevel">},
    {"vipEndTime", numberIfAt<"vipEndTime">},
    {"serverId", numberAt<"serverId">},
    {"monthCard", numberIfAt<"bubble">},
    {"crossFightSrcServerId", numberIfAt<"crossFightSrcServerId">},
};

constexpr RecordField<Dictionary> mailFields[] = {
    {"type", numberAt<"type">},
    {"status", numberAt<"status">},
    {"reply", numberAt<"reply">},
    {"rewardStatus", numberAt<"rewardStatus">},
    {"itemIdFlag", numberAt<"itemIdFlag">},
    {"save", numberAt<"save">},
    {"mbLevel", numberIfAt<"mbLevel">},
    {"uid", textAt<"uid">},
    {"title", textAt<"title">},
    {"fromName", textAt<"fromName">},
    {"fromUid", textAt<"fromUser">},
    {"rewardId", textAt<"rewardId">},
    {"createTime", [](const Dictionary& mail) { return RecordValue(int(mail.getLong("createTime") / 1000)); }},
    {"contents",
     [](const Dictionary& mail) { return RecordValue(mail.getString(mail.getString("contents").empty() ? "newContent" : "contents")); }},
};

constexpr RecordField<String> textFields[] = {
    {"key", [](const String& key) { return RecordValue(key.str()); }},
    {"langValue", [](const String& key) { return RecordValue(hasText(key.str()) ? lang(key.str()) : ""); }},
};

constexpr const char* moduleTexts =
    "E100068 115020 105207 105209 105210 105300 105302 105304 105307 105308 105309 105312 105313 105315 105316 105321 105322 105502 105602 "
    "108584 115922 115923 115925 115926 115929 115181 115182 115281 115282 115168 115169 115170 105326 105327 105328 105324 105325 115068 "
    "confirm cancel_btn_label 114110 104932 105564 101205 105329 105522 105591 105330 105332 137450 105333 104371 104912 105331 115100 "
    "115101 115102 115104 103001 105348 105349 105350 105351 105352 105353 105354 105355 105344 119004 113907 105356 105357 105369 103731 "
    "105569 103738 103783 133053 115337 115338 115339 115340 132000 108675 105519 105590 105591 105592 105593 3000002 105734 105735 138067 "
    "138068 105570 105512 105599 108523 4100013 4100014 114010 101007 115295 114012 115103 105718 133017 105550 105710 105711 105537 105712 "
    "105713 105538 105708 105709 115356 105527 115312 114101 138039 114121 114000 114002 105385 111665 105778 105781 105782 137451 105516 "
    "103758 105373 105374 105547 102187 108678 105384 115540 115541 115542 115543 115539 115534 111660 105383 105777 105504 105505 114102 "
    "114006 114008 105523 114014 114016 114019 114020 114115 114116 114117 114022 101227 114124 114128 105068 105069 113905 110014 110100 "
    "110119 110120 110121 105722 105732 105742 111079 111080 111066 114135 133062 133026 133100 137460 137461 133270 114111 114025 115464 "
    "115476 105714 105720 105726 105727 105728 105729 105730 3110118 103786 105750 101019 110167 110191 115335 114144 115399 105757 105759 "
    "138065 115429 138099 111504 105567 114005 105524 137429 137431 137430 105118 105117 111506 105700 105704 105578 105702 105706 108554 "
    "105579 105019 115341 105701 105705 105583 105703 105581 105707 105535 105582 105580 103715 108896 105305 115335 115544 105771 101041 "
    "101042 103691 133083 115493 115494 115496 105347 105387 105388 105392 105393 105394 105395";
}

#define HOST_FUNCTION(name, ...) JAVA_FUNCTION(jobjectArray, com_tessly_chatservice_host_GameHost_##name __VA_OPT__(, ) __VA_ARGS__)

// "0" is the chat's table; any other text, the mails'.
HOST_FUNCTION(getChatInfoArray, jint index, jstring table) {
    const BetweenFrames steady;
    const std::string type = hostText(env, table, __func__);
    HandOver& batches = type == "0" ? chats().chatBatches : mails().NotifyMailDataDic;
    return recordsOf(env, "com/tessly/chatservice/model/MsgItem", kAnyObject, lineFields, type.empty() ? nullptr : batches.fetch(index));
}
HOST_FUNCTION(getUserInfoArray, jint index) {
    const BetweenFrames steady;
    return recordsOf(env, "com/tessly/chatservice/model/UserInfo", kAnyObject, userFields, chats().userBatches.fetch(index));
}
HOST_FUNCTION(getMailDataArray, jint index, jint) {
    const BetweenFrames steady;
    constexpr const char* kMail = "com/tessly/chatservice/model/mail/MailData";
    return recordsOf(env, kMail, kMail, mailFields, mails().MailDataIndexDic.fetch(index));
}
HOST_FUNCTION(getChatLangArray) {
    const BetweenFrames steady;
    const CCSafeObject<Array> keys = Array::create();
    for (std::string_view key : splitText(moduleTexts, " ")) keys->addObject(String::create(std::string(key)));
    return recordsOf(env, "com/tessly/chatservice/model/LanguageItem", kAnyObject, textFields, keys.get());
}

#undef HOST_FUNCTION
