#include "middleware/rudp/SlidingWindow.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/base/diagnostics/WaterMark.h"

namespace Dideze {
namespace {

constexpr uint32_t g_uiLogThresholdStep = 5000;
constexpr uint32_t kThresholdResetValue = 500;
constexpr uint32_t kLargeWindow = 100;

uint32_t g_uiSlidingWindowIDGlobal = 1;
uint32_t g_uiLogThresholdNext = g_uiLogThresholdStep;

WaterMark& HeldPackets() {
  static WaterMark s_wmSlidingWindow("RUDP Sliding Window");
  return s_wmSlidingWindow;
}

}  // namespace

SlidingWindow::SlidingWindow(uint16_t windowSize)
    : m_usWindowSize(windowSize), m_uiID(g_uiSlidingWindowIDGlobal++) {}

bool SlidingWindow::Push(Ref<PacketOut> packet) {
  if (m_oPackets.size() >= kMaxSpan) return false;
  packet->SetSeqId(m_oOldestUnacked + m_oPackets.size());
  if (packet->GetType() == PacketType::Data) ++m_uiNbDataPending;
  m_oPackets.push_back(std::move(packet));
  HeldPackets().Inc();
  CheckThreshold("Push");
  return true;
}

PacketOut* SlidingWindow::GetNextToSend() {
  if (m_oNextToSend - m_oOldestUnacked >= m_usWindowSize) return nullptr;
  PacketOut* packet = GetPacket(m_oNextToSend);
  if (packet) ++m_oNextToSend;
  return packet;
}

PacketOut* SlidingWindow::GetPacket(SequenceId id) const {
  const int index = id - m_oOldestUnacked;
  return index >= 0 && index < std::ssize(m_oPackets) ? m_oPackets[index].Get() : nullptr;
}

void SlidingWindow::Acknowledged(SequenceId id) {
  // A number that has not left cannot have arrived, and removing it would stall the sequence.
  if (id >= m_oNextToSend || !GetPacket(id)) return;
  Release(m_oPackets[id - m_oOldestUnacked]);
  for (; !m_oPackets.empty() && !m_oPackets.front(); ++m_oOldestUnacked) m_oPackets.pop_front();
  CheckThreshold("Acknowledged");
}

void SlidingWindow::Replace(const PacketOut& held, Ref<PacketOut> packet) {
  packet->SetSeqId(held.GetSeqId());
  m_oPackets[held.GetSeqId() - m_oOldestUnacked] = std::move(packet);
}

void SlidingWindow::Purge() {
  for (Ref<PacketOut>& packet : m_oPackets) {
    if (packet) Release(packet);
  }
  m_oNextToSend = m_oOldestUnacked = m_oOldestUnacked + m_oPackets.size();
  m_oPackets.clear();
  CheckThreshold("Purge");
}

void SlidingWindow::Release(Ref<PacketOut>& packet) {
  if (packet->GetType() == PacketType::Data) --m_uiNbDataPending;
  packet.Reset();
  HeldPackets().Dec();
}

void SlidingWindow::CheckThreshold(const char* operation) {
  const uint32_t held = HeldPackets().GetCurrent();
  if (held > g_uiLogThresholdNext) {
    _QLOG(EventLog::Warning, "RUDP SlidingWindow::%s going above threshold value of %u", operation,
          g_uiLogThresholdNext);
    g_uiLogThresholdNext += g_uiLogThresholdStep;
    ReportLargeWindows(operation);
  } else if (held < kThresholdResetValue && g_uiLogThresholdNext != g_uiLogThresholdStep) {
    _QLOG(EventLog::Warning, "RUDP SlidingWindow::%s going below reset value of %u", operation,
          kThresholdResetValue);
    g_uiLogThresholdNext = g_uiLogThresholdStep;
    ReportLargeWindows(operation);
  }
}

void SlidingWindow::ReportLargeWindows(const char* operation) {
  uint32_t smallWindows = 0;
  Registration<SlidingWindow>::ForEach([&](const SlidingWindow& window) {
    uint32_t size = 0;
    window.ForEachPacket([&size](PacketOut*) { ++size; });
    if (size < kLargeWindow) {
      ++smallWindows;
      return;
    }
    _QLOG(EventLog::Warning,
          "RUDP SlidingWindow::%s sliding window with ID = %u size = %u and EndPoint + Sample "
          "Packet:",
          operation, window.m_uiID, size);
    window.m_oPackets.front()->Trace(TraceLog::kAlways);
  });
  _QLOG(EventLog::Warning,
        "RUDP SlidingWindow::%s Number sliding windows with less than %u queued packets: %u",
        operation, kLargeWindow, smallWindows);
}

}  // namespace Dideze
