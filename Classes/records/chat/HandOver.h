#pragma once
// What the Java module is told to fetch: batches by a running index, which begins anew only with a login. Those that it has fetched go
// once there are many.
#include "engine/base/values.h"
#include <map>
#include <set>

struct HandOver {
    std::map<int, CCSafeObject<Array>> held;

    int add(Array* batch) {
        constexpr size_t kKept = 100;
        held[m_next] = batch;
        for (auto each = held.begin(); held.size() > kKept && each != held.end();)
            each = m_fetched.erase(each->first) ? held.erase(each) : std::next(each);
        return m_next++;
    }
    const Array* fetch(int index) {  // null: there is none, or it holds nothing
        const auto found = held.find(index);
        if (found == held.end() || !found->second->count()) return nullptr;
        m_fetched.insert(index);
        return found->second;
    }

private:
    std::set<int> m_fetched;
    int m_next = 0;
};
