/*
 * Carries pieces of bytes, and open sockets, over a connected pair of local sockets. Sending puts
 * an eight-byte length before each piece, so "abc" takes 11 bytes; receiving reads the length,
 * makes room and fills it. A Channel owns its socket and closes it when destroyed. The functions
 * hand_over and take_over pass a descriptor along with a single byte instead. A call that fails
 * may stop in the middle of a piece, so the line can't be used for further messages after that.
 */
#include "base/apart/channel.hpp"

#include "base/blank_samples.hpp"

#include <cerrno>
#include <cstring>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

namespace folvane::apart {

namespace {

bool send_all(int socket, void const* bytes, std::size_t length)
{
    for (auto const* next = static_cast<char const*>(bytes); length > 0;) {
        // Without MSG_NOSIGNAL, a closed other side would raise SIGPIPE, which ends a process by
        // default. The system may also take less than it was given, hence the loop.
        auto const sent = ::send(socket, next, length, MSG_NOSIGNAL);
        if (sent < 0 && errno == EINTR)
            continue;
        if (sent <= 0)
            return false;
        next += sent;
        length -= static_cast<std::size_t>(sent);
    }
    return true;
}

bool receive_all(int socket, void* bytes, std::size_t length)
{
    for (auto* next = static_cast<char*>(bytes); length > 0;) {
        auto const taken = ::recv(socket, next, length, 0);
        if (taken < 0 && errno == EINTR)
            continue;
        if (taken <= 0)
            return false;
        next += taken;
        length -= static_cast<std::size_t>(taken);
    }
    return true;
}

std::string blank_text(std::size_t length) { return std::string(length, '\0'); }

template <typename Bytes> std::optional<Bytes> receive_as(int socket, Bytes (*make_room)(std::size_t length))
{
    constexpr std::uint64_t longest = 2'000'000'000; // more than a worker may use; a file may have got hold of it
    std::uint64_t length = 0;
    if (!receive_all(socket, &length, sizeof length) || length > longest)
        return std::nullopt;
    auto bytes = make_room(length);
    return receive_all(socket, bytes.data(), length) ? std::optional(std::move(bytes)) : std::nullopt;
}

// The smallest message that can carry a descriptor.
struct Envelope {
    char byte = 0;
    iovec content { &byte, 1 };
    alignas(cmsghdr) char room[CMSG_SPACE(sizeof(int))] = {};
    msghdr message {};

    // The pointers lead into the object itself, so an Envelope must not be copied or moved. The
    // one byte is there because a stream socket passes a descriptor only along with data.
    Envelope()
    {
        message.msg_iov = &content;
        message.msg_iovlen = 1;
        message.msg_control = room;
        message.msg_controllen = sizeof room;
    }
};

}

Channel::Channel(int socket)
    : socket_(socket)
{
}

Channel::Channel(Channel&& other) noexcept
    : socket_(std::exchange(other.socket_, -1))
{
}

Channel& Channel::operator=(Channel&& other) noexcept
{
    // The old socket goes to the other channel and is closed when that one is destroyed.
    std::swap(socket_, other.socket_);
    return *this;
}

Channel::~Channel()
{
    if (socket_ >= 0)
        ::close(socket_);
}

bool Channel::send(std::string_view bytes) const
{
    std::uint64_t const length = bytes.size();
    return send_all(socket_, &length, sizeof length) && send_all(socket_, bytes.data(), bytes.size());
}

std::optional<std::string> Channel::receive() const { return receive_as(socket_, blank_text); }
std::optional<std::vector<std::uint8_t>> Channel::receive_samples() const { return receive_as(socket_, blank_samples); }

bool Channel::waits_for(int milliseconds) const
{
    pollfd waiting { socket_, POLLIN, 0 };
    // A result of 0 means that the time ran out. A closed other side ends the wait too, and
    // receiving then gives nothing.
    return ::poll(&waiting, 1, milliseconds) != 0;
}

std::optional<ChannelPair> make_channel()
{
    int ends[2];
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return std::nullopt;
    return ChannelPair { Channel(ends[0]), Channel(ends[1]) };
}

bool hand_over(Channel const& through, int socket)
{
    Envelope envelope;
    auto* header = CMSG_FIRSTHDR(&envelope.message);
    header->cmsg_level = SOL_SOCKET;
    header->cmsg_type = SCM_RIGHTS;
    header->cmsg_len = CMSG_LEN(sizeof socket);
    std::memcpy(CMSG_DATA(header), &socket, sizeof socket);
    return ::sendmsg(through.socket(), &envelope.message, MSG_NOSIGNAL) == 1;
}

int take_over(Channel const& through)
{
    Envelope envelope;
    ssize_t taken;
    // The descriptor that arrives is a new one and belongs to the caller. Close-on-exec doesn't
    // travel with it, so it is asked for again here.
    do
        taken = ::recvmsg(through.socket(), &envelope.message, MSG_CMSG_CLOEXEC);
    while (taken < 0 && errno == EINTR);
    auto const* header = taken == 1 ? CMSG_FIRSTHDR(&envelope.message) : nullptr;
    int socket = -1;
    if (header)
        std::memcpy(&socket, CMSG_DATA(header), sizeof socket);
    return socket;
}

}
