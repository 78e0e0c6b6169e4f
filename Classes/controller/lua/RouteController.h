#pragma once
// Managers that answer scripts by name, with texts.
#include <functional>
#include <map>
#include <string>

class RouteController {
public:
    using Route = std::function<std::string(const std::string& method, const std::string& argument)>;

    static RouteController* getInst() {
        static RouteController* instance = new RouteController;
        return instance;
    }
    void ToRegister(std::pair<std::string, Route> route) { m_routes[route.first] = std::move(route.second); }
    std::string getMgr_Cpp(const std::string& name, const std::string& method, const std::string& argument) const {
        const auto route = m_routes.find(name);
        return route == m_routes.end() ? "error" : route->second(method, argument);
    }

private:
    std::map<std::string, Route> m_routes;
};
