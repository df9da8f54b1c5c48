#include "vexcore/protocol/Lzhuf.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace vexcore {
namespace {

constexpr int longestMatch = 60;
constexpr int shortestMatch = 3;  // what is shorter travels byte by byte
constexpr int farthestMatch = 4036;
constexpr std::size_t lengthBytes = 4;

/// A byte, or 256 and up for the length of a match.
constexpr int symbols = 256 - shortestMatch + 1 + longestMatch;

/// The Huffman tree that both sides change alike after each symbol. Its nodes are sorted by how often they occurred;
/// the two children of a node lie side by side, and a leaf has a number from `nodes` up.
class Tree {
public:
    Tree() {
        for (int i = 0; i < symbols; ++i) {
            frequency_[i] = 1;
            setChild(i, i + nodes);
        }
        for (int i = 0, node = symbols; node <= root; i += 2, ++node) {
            frequency_[node] = frequency_[i] + frequency_[i + 1];
            setChild(node, i);
        }
        frequency_[nodes] = mostFrequent;  // nothing goes beyond it
        parent_[root] = 0;
    }

    template <class NextBit>
    int read(NextBit nextBit) {
        int node = child_[root];
        while (node < nodes) node = child_[node + nextBit()];
        count(node - nodes);
        return node - nodes;
    }

    template <class PutBit>
    void write(int symbol, PutBit putBit) {
        std::array<bool, symbols> path;  // from the leaf up
        int length = 0;
        for (int node = parent_[symbol + nodes]; node != root; node = parent_[node]) path[length++] = node & 1;
        while (length > 0) putBit(path[--length]);
        count(symbol);
    }

private:
    static constexpr int nodes = 2 * symbols - 1;
    static constexpr int root = nodes - 1;
    static constexpr std::uint32_t mostFrequent = 0xFFFF;

    void setChild(int node, int child) {
        child_[node] = child;
        parent_[child] = node;
        if (child < nodes) parent_[child + 1] = node;
    }

    void count(int symbol) {
        if (frequency_[root] == mostFrequent) rebuild();
        int node = parent_[symbol + nodes];
        do {
            const std::uint32_t frequency = ++frequency_[node];
            int last = node;  // the last one that occurred less often changes places with it
            while (frequency > frequency_[last + 1]) ++last;
            if (last != node) {
                std::swap(frequency_[node], frequency_[last]);
                const int child = child_[node];
                setChild(node, child_[last]);
                setChild(last, child);
                node = last;
            }
            node = parent_[node];
        } while (node != 0);
    }

    /// Halves how often everything occurred, so that the newer counts for more.
    void rebuild() {
        int leaves = 0;
        for (int i = 0; i < nodes; ++i) {
            if (child_[i] < nodes) continue;
            frequency_[leaves] = (frequency_[i] + 1) / 2;
            child_[leaves++] = child_[i];
        }
        for (int i = 0, node = symbols; node < nodes; i += 2, ++node) {
            const std::uint32_t frequency = frequency_[i] + frequency_[i + 1];
            int place = node;
            while (frequency < frequency_[place - 1]) --place;
            std::move_backward(&frequency_[place], &frequency_[node], &frequency_[node + 1]);
            std::move_backward(&child_[place], &child_[node], &child_[node + 1]);
            frequency_[place] = frequency;
            child_[place] = i;
        }
        for (int i = 0; i < nodes; ++i) setChild(i, child_[i]);
    }

    std::array<std::uint32_t, nodes + 1> frequency_{};
    std::array<int, nodes + symbols> parent_{};
    std::array<int, nodes> child_{};
};

/// The upper six bits of a distance travel in three to eight bits, the near ones in the fewest.
struct DistanceCode {
    std::uint8_t bits;
    std::uint8_t length;
};

constexpr auto distanceCodes = [] {
    std::array<DistanceCode, 64> codes{};
    constexpr int lastOfLength[] = {1, 4, 12, 24, 48, 64};
    int bits = 0;
    for (int i = 0, length = 3; i < 64; ++i) {
        if (i == lastOfLength[length - 3]) ++length;
        codes[i] = {static_cast<std::uint8_t>(bits), static_cast<std::uint8_t>(length)};
        bits += 1 << (8 - length);
    }
    return codes;
}();

class BitReader {
public:
    explicit BitReader(std::string_view bytes) : bytes_(bytes) {}
    /// Zeros stand behind the end.
    int next() {
        const std::size_t byte = at_ / 8;
        const int shift = 7 - static_cast<int>(at_++ % 8);
        return byte < bytes_.size() ? static_cast<unsigned char>(bytes_[byte]) >> shift & 1 : 0;
    }
    bool isBeyondEnd() const { return at_ > 8 * bytes_.size(); }

private:
    std::string_view bytes_;
    std::size_t at_ = 0;
};

class BitWriter {
public:
    explicit BitWriter(std::string& out) : out_(out) {}
    void put(bool bit) {
        if (used_ == 0) out_ += '\0';
        if (bit) out_.back() = static_cast<char>(out_.back() | 1 << (7 - used_));
        used_ = (used_ + 1) % 8;
    }

private:
    std::string& out_;
    int used_ = 0;
};

int readDistance(BitReader& in) {
    int bits = 0;
    for (int length = 1; length <= 8; ++length) {
        bits = bits << 1 | in.next();
        for (int upper = 0; length >= 3 && upper < 64; ++upper) {
            const DistanceCode& code = distanceCodes[upper];
            if (code.length != length || code.bits >> (8 - length) != bits) continue;
            int lower = 0;
            for (int i = 0; i < 6; ++i) lower = lower << 1 | in.next();
            return (upper << 6 | lower) + 1;
        }
    }
    return 1;  // not reached: every eight bits begin with a code
}

void writeDistance(int distance, BitWriter& out) {
    const DistanceCode& code = distanceCodes[(distance - 1) >> 6];
    for (int i = 0; i < code.length; ++i) out.put(code.bits >> (7 - i) & 1);
    for (int i = 5; i >= 0; --i) out.put((distance - 1) >> i & 1);
}

struct Match {
    int length = 0;
    int distance = 0;
};

/// Finds what a text repeats. The spaces before it count too.
class Matcher {
public:
    explicit Matcher(std::string_view text) : text_(longestMatch, ' '), earlier_(longestMatch + text.size(), none) {
        text_ += text;
    }

    /// The longest repetition of what stands before, the nearest among equals.
    Match find(std::size_t at) {
        at += longestMatch;
        while (entered_ < at) enter(entered_++);
        Match best;
        const std::size_t longest = std::min<std::size_t>(longestMatch, text_.size() - at);
        if (longest < shortestMatch) return best;
        for (int place = latest_[keyOf(at)]; place != none; place = earlier_[static_cast<std::size_t>(place)]) {
            const auto from = static_cast<std::size_t>(place);
            if (at - from > farthestMatch || best.length == static_cast<int>(longest)) break;
            std::size_t length = 0;
            while (length < longest && text_[from + length] == text_[at + length]) ++length;
            if (static_cast<int>(length) > best.length) {
                best = {static_cast<int>(length), static_cast<int>(at - from)};
            }
        }
        return best;
    }

private:
    static constexpr int none = -1;

    /// Made of the bytes that the shortest match has.
    std::size_t keyOf(std::size_t at) const {
        const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text_[at + i]); };
        return (byte(0) << 16 | byte(1) << 8 | byte(2)) * 2'654'435'761u >> 16 & 0xFFFF;
    }
    void enter(std::size_t at) {
        if (at + shortestMatch > text_.size()) return;
        int& latest = latest_[keyOf(at)];
        earlier_[at] = latest;
        latest = static_cast<int>(at);
    }

    std::string text_;
    std::size_t entered_ = 0;
    std::vector<int> latest_ = std::vector<int>(1 << 16, none);  // by key
    std::vector<int> earlier_;                                   // by place, the one before with its key
};

}  // namespace

std::string packLzhuf(std::string_view bytes) {
    std::string packed;
    for (std::size_t i = 0; i < lengthBytes; ++i) packed += static_cast<char>(bytes.size() >> 8 * i);
    Tree tree;
    BitWriter out(packed);
    const auto putBit = [&out](bool bit) { out.put(bit); };
    Matcher matcher(bytes);
    for (std::size_t at = 0; at < bytes.size();) {
        const Match match = matcher.find(at);
        if (match.length < shortestMatch) {
            tree.write(static_cast<unsigned char>(bytes[at++]), putBit);
        } else {
            tree.write(256 - shortestMatch + match.length, putBit);
            writeDistance(match.distance, out);
            at += static_cast<std::size_t>(match.length);
        }
    }
    return packed;
}

std::size_t plainLengthOf(std::string_view packed) {
    if (packed.size() < lengthBytes) return 0;
    std::size_t size = 0;
    for (std::size_t i = 0; i < lengthBytes; ++i) {
        size |= static_cast<std::size_t>(static_cast<unsigned char>(packed[i])) << 8 * i;
    }
    return size;
}

std::optional<std::string> unpackLzhuf(std::string_view packed, std::size_t limit) {
    const std::size_t size = plainLengthOf(packed);
    if (size == 0 || size > limit) return {};

    Tree tree;
    BitReader in(packed.substr(lengthBytes));
    std::string text;
    while (text.size() < size) {
        if (in.isBeyondEnd()) return {};
        const int symbol = tree.read([&in] { return in.next(); });
        if (symbol < 256) {
            text += static_cast<char>(symbol);
            continue;
        }
        const auto distance = static_cast<std::size_t>(readDistance(in));
        const std::size_t end = std::min(size, text.size() + static_cast<std::size_t>(symbol - 256 + shortestMatch));
        while (text.size() < end) text += distance > text.size() ? ' ' : text[text.size() - distance];
    }
    return text;
}

}  // namespace vexcore
