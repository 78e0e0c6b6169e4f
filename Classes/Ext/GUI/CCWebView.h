#pragma once
// A web page in a rectangle of a window. The phone lays it over the picture, where the node stood when it was made, and shows it until
// the node is destroyed: hiding or moving the node changes nothing.
#include "engine/scene/node.h"

class CCWebView : public Node {
public:
    static CCWebView* create(const Vec2& position, const Size& size, Node* parent);  // null without a parent
    ~CCWebView() override;
    void loadUrl(const std::string& address);
    void loadFile(const std::string& name) { loadUrl("file:///android_asset/" + name); }

private:
    CCWebView() = default;
};
