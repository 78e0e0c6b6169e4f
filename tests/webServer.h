#pragma once
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

// Answers with a file of its table, else with the request's own text. "/missing", "/created" and "/cut" go wrong in their ways, and
// "/to/ADDRESS" leads there.
struct WebServer {
    int socket = ::socket(AF_INET, SOCK_STREAM, 0), port = 0;
    std::map<std::string, std::string> files;
    std::atomic<int> requests{0};
    std::thread thread;
    explicit WebServer(std::map<std::string, std::string> byPath = {}) : files(std::move(byPath)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_ANY);
        bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof address);
        listen(socket, 16);
        socklen_t size = sizeof address;
        getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        thread = std::thread([this] {
            for (int client; (client = accept(socket, nullptr, nullptr)) >= 0; close(client)) serve(client);
        });
    }
    ~WebServer() {
        shutdown(socket, SHUT_RDWR);
        thread.join();
        close(socket);
    }
    std::string operator()(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port) + path; }

    void serve(int client) {
        std::string request;
        char block[4096];
        auto complete = [&] {
            size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
            return head != request.npos && request.size() >= head + 4 + (length < head ? std::stoul(request.substr(length + 16)) : 0);
        };
        while (!complete()) {
            ssize_t got = recv(client, block, sizeof block, 0);
            if (got <= 0) return;
            request.append(block, got);
        }
        std::string body = request, status = "200 OK";
        ++requests;
        for (auto& [path, content] : files)
            if (request.starts_with("GET " + path + " ")) body = content;
        if (request.starts_with("GET /created")) status = "201 Created";
        if (request.starts_with("GET /missing")) status = "404 Not Found";
        if (const size_t to = request.find(" /to/"); to < request.find("\r\n"))
            status = "307 Elsewhere\r\nLocation: http://" + request.substr(to + 5, request.find(' ', to + 5) - to - 5);
        std::string answer = "HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: ";
        answer += std::to_string(request.starts_with("GET /cut ") ? body.size() + 10 : body.size()) + "\r\n\r\n" + body;
        send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
};
