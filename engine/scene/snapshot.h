#pragma once
// Walks a list as it is now, while the calls change it. The copies lie on a stack that keeps its room, so this asks for no memory from
// frame to frame. Main thread.
#include <vector>

template <class T, class Call> void forEachOfSnapshot(const std::vector<T>& list, Call call) {
    if (list.empty()) return;
    static std::vector<T>& stack = *new std::vector<T>;
    struct Share {
        const size_t first = stack.size();
        ~Share() { stack.resize(first); }
    } share;
    stack.insert(stack.end(), list.begin(), list.end());
    for (size_t i = share.first, end = stack.size(); i < end; ++i) {
        // A call may walk another list, which moves the stack.
        const T item = std::move(stack[i]);
        call(item);
    }
}
