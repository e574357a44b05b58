// The line between the program and a process beside it: pieces of bytes, each with its length before it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::apart {

class Channel {
public:
    explicit Channel(int socket);
    Channel(Channel&& other) noexcept;
    Channel& operator=(Channel&& other) noexcept;
    ~Channel();

    int socket() const { return socket_; }

    // False or nothing: the other side is gone, or says what it can't mean.
    bool send(std::string_view bytes) const;
    std::optional<std::string> receive() const;
    std::optional<std::vector<std::uint8_t>> receive_samples() const;
    bool waits_for(int milliseconds) const; // until there is something to receive, or the other side is gone

private:
    int socket_;
};

struct ChannelPair {
    Channel ours, theirs;
};
std::optional<ChannelPair> make_channel();

// A line can itself be handed to the other side.
bool hand_over(Channel const& through, int socket);
int take_over(Channel const& through); // negative: the other side is gone

}
