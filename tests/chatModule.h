#pragma once
// A stand-in for the Java module of chat and mail. Made after a `Game`, it turns the module's switches on for that login, and notes the
// calls of the methods that it is given as "method(argument,argument)".
#include "Ext/JsonConverters.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/mail/MailController.h"
#include "engine/host/java_bridge.h"

class ChatModule {
public:
    explicit ChatModule(std::vector<const char*> methods) {
        calls.clear();
        methods.push_back("showChatActivityFrom2dx");
        noted = {methods.begin(), methods.end()};
        for (const std::string method : methods)
            JavaBridge::getInstance().provide("com/tessly/chatservice/controller/ServiceInterface", method, [method](auto& arguments) {
                std::string call = method + "(";
                for (const JavaValue& argument : arguments) call += (call.back() == '(' ? "" : ",") + textOf(argument);
                if (noted.contains(method)) calls.push_back(call + ")");
                return JavaValue();
            });
        const Dictionary& switches = *CCJSONConverter::sharedConverter()->dictionaryFrom(
            R"({"orginal_chat": 1, "function_on2": {"k6": 1}, "function_on3": {"k5": 1}, "chat_switch": {"k3": "1|"}})");
        ChatServiceNative::readSwitches(switches);
        mails().readSwitches(switches);
    }

    std::vector<std::string> taken() { return std::exchange(calls, {}); }

private:
    static std::string textOf(const JavaValue& value) {
        if (auto* text = std::get_if<std::string>(&value)) return *text;
        if (auto* flag = std::get_if<bool>(&value)) return *flag ? "true" : "false";
        return std::to_string(std::get<int>(value));
    }
    static inline std::vector<std::string> calls;
    static inline std::set<std::string> noted;  // the bridge keeps those of earlier stand-ins too
};
