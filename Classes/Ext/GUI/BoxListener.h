#pragma once
#include "engine/ui/edit_box.h"

// Hears a field, for as long as it lives.
class BoxListener : private EditBoxDelegate {
public:
    using Heard = std::function<void()>;
    BoxListener() = default;
    BoxListener(const BoxListener&) = delete;
    ~BoxListener() override;
    void listen(EditBox* box, int mostLetters, Heard changed, Heard ended = {}, Heard begun = {});  // 0: any number of letters

private:
    void editBoxEditingDidBegin(EditBox*) override;
    void editBoxTextChanged(EditBox*, const std::string&) override;
    void editBoxReturn(EditBox*) override;
    CCSafeObject<EditBox> m_box;
    Heard m_changed, m_ended, m_begun;
};
