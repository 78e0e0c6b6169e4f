/*
 * Counts wakes in a non-blocking eventfd, so clear() returns at once even when none is pending.
 */
#include "Waker.h"

#include <sys/eventfd.h>
#include <unistd.h>

Waker::Waker() : fd_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

Waker::~Waker() {
    if (fd_ >= 0) close(fd_);
}

void Waker::wake() { eventfd_write(fd_, 1); }

void Waker::clear() {
    eventfd_t count;
    eventfd_read(fd_, &count);
}
