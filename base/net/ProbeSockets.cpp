#include "base/net/ProbeSockets.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/Poll.h"
#include "platform/TimeUnits.h"

namespace quenor {
namespace {

constexpr int batchSize = 200;
constexpr int bufferSize = 1 << 18;              // holds the probes of a batch, and their answers
constexpr std::int64_t answerTime = 3 * Second;  // as long as the system looks for a neighbour
constexpr int roomPauseMs = 30;

}  // namespace

ProbeSockets::ProbeSockets(std::uint16_t devicePort, Question question, Answer answer)
    : devicePort_(devicePort), question_(std::move(question)), answer_(std::move(answer)) {}

bool ProbeSockets::send(std::uint32_t address) {
    const bool attached = isAttached(address);
    while (attached && countNeighbours() >= mostNeighbours_) {
        if (!collect(roomPauseMs)) return false;
    }
    Batch* batch = batchWithRoom();
    while (!batch) {
        if (!collect(roomPauseMs)) return false;
        batch = batchWithRoom();
    }
    const auto target = NetAddress::ofIPv4(address, devicePort_);
    if (batch->transfer.getSocket().sendTo(batch->packet.data(), int(batch->packet.size()), target) < 0) return false;
    ++batch->probes;
    batch->neighbours += attached;
    batch->lastProbe = Clock::steady();
    return true;
}

bool ProbeSockets::collect(int milliseconds) {
    const PollDeadline deadline(milliseconds);
    while (!interrupted_) {
        const int count = select_.wait(deadline.left());
        for (int i = 0; i < count && !interrupted_; ++i) {
            SocketReadSelect::Event event;
            receive(select_.getEvent(i, event));
        }
        if (deadline.left() == 0) break;
    }
    closeFinished();
    return !interrupted_;
}

void ProbeSockets::close() {
    select_.removeAll();
    batches_.clear();
}

void ProbeSockets::interrupt() {
    interrupted_ = true;
    select_.wake();
}

bool ProbeSockets::isAttached(std::uint32_t address) const {
    return std::ranges::any_of(attached_, [=](const auto& network) { return network.contains(address); });
}

int ProbeSockets::countNeighbours() const {
    int count = 0;
    for (const Batch& batch : batches_) count += batch.neighbours;
    return count;
}

// Null when the system has no socket to give, until others are closed.
ProbeSockets::Batch* ProbeSockets::batchWithRoom() {
    if (!batches_.empty() && batches_.back().probes < batchSize) return &batches_.back();
    Batch& batch = batches_.emplace_back();
    auto& socket = batch.transfer.getSocket();
    if (batch.transfer.open() != 0 || !select_.add(socket.getHandle())) {
        batches_.pop_back();
        return nullptr;
    }
    socket.setSendBufferSize(bufferSize);
    socket.setRecvBufferSize(bufferSize);
    batch.packet = question_();
    batch.lastProbe = Clock::steady();
    return &batch;
}

void ProbeSockets::receive(int socket) {
    for (Batch& batch : batches_) {
        if (batch.transfer.getSocket().getHandle() != socket) continue;
        std::string datagram;
        Endpoint from;
        if (batch.transfer.receiveCommand(datagram, 0, from) == 0) answer_(datagram, from.address);
    }
}

void ProbeSockets::closeFinished() {
    std::erase_if(batches_, [this, now = Clock::steady()](Batch& batch) {
        if (now - batch.lastProbe < answerTime) return false;
        select_.remove(batch.transfer.getSocket().getHandle());
        return true;
    });
}

}  // namespace quenor
