#pragma once

// Ends another thread's wait for a socket: that thread polls fd() beside its socket.
class Waker {
public:
    Waker();
    ~Waker();
    Waker(const Waker&) = delete;
    Waker& operator=(const Waker&) = delete;

    // From any thread; also ends a wait that begins only later.
    void wake();
    // By the thread that was woken, before it looks at what there is to do.
    void clear();
    int fd() const { return fd_; }

private:
    int fd_;
};
