#pragma once
// What the game remembers on this device, by key. Changes reach the file with `flush`, which writes a new one and renames it.
// A second store keeps its texts scrambled, so that they can't be read or changed by hand.
#include <map>
#include <mutex>
#include <string>

class UserDefault {
public:
    static UserDefault& getInstance();
    void open(const std::string& file);  // full path; keeps nothing of another file. "": none is read or written

    std::string getStringForKey(const std::string& key, const std::string& absent = {}) const;
    int getIntegerForKey(const std::string& key, int absent = 0) const;
    bool getBoolForKey(const std::string& key, bool absent = false) const;
    double getDoubleForKey(const std::string& key, double absent = 0) const;
    void setStringForKey(const std::string& key, const std::string& value);
    void setIntegerForKey(const std::string& key, int value) { setStringForKey(key, std::to_string(value)); }
    void setBoolForKey(const std::string& key, bool value) { setStringForKey(key, value ? "true" : "false"); }
    void setFloatForKey(const std::string& key, float value) { setDoubleForKey(key, value); }
    void setDoubleForKey(const std::string& key, double value);
    void deleteValueForKey(const std::string& key);

    std::string getScrambledForKey(const std::string& key, const std::string& absent = {}) const;
    void setScrambledForKey(const std::string& key, const std::string& value);
    void deleteScrambledForKey(const std::string& key);
    void setScrambleKey(std::string key);  // before the first scrambled text; texts written under another key read as absent

    void flush();

private:
    const std::string* find(const std::string& key) const;

    mutable std::mutex m_mutex;  // workers remember things too
    std::string m_file, m_scrambleKey = "ferrowmark-settings-1";
    std::map<std::string, std::string> m_values, m_scrambled;
    bool m_changed = false;
};
