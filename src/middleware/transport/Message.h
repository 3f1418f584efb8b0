#pragma once

#include "middleware/base/ByteStream.h"
#include "middleware/base/Result.h"

namespace Dideze {

class EndPoint;

/// What the layers above the transport write and read: a byte stream that opens with the 32-bit
/// count of the bytes after it. The count is brought up to date only when it is asked for or the
/// buffer is handed out. Used by one thread at a time.
class Message : public ByteStream {
 public:
  static constexpr uint32_t kHeaderSize = 4;

  Message() { Clear(); }
  /// Reads a received buffer. One too short for the count is invalid, and every read fails.
  explicit Message(Ref<Buffer> buffer);
  Message(const Message&) = delete;
  Message& operator=(const Message&) = delete;
  ~Message();

  /// A count that disagrees with the content is corrected, not refused.
  bool IsValid();
  Buffer* GetBuffer();
  static constexpr uint32_t GetHeaderSize() { return kHeaderSize; }
  /// Rewrites the count from the content.
  void SetSize();
  /// The payload size, after rewriting the count.
  uint32_t GetSize();
  uint32_t GetPayloadSize() const { return GetPayload().size(); }
  std::span<const uint8_t> GetPayload() const;

  /// Empties the message and forgets the stream's error, but not the last error or the source.
  void Clear();
  /// Reads from the start again. Resets the last error, but a stream that failed stays failed.
  void SetToBegining();
  /// Result::kBufferOverflow once the stream has failed.
  qResult GetLastError();

  void AddDataFromMessage(const Message& other);
  /// Nests `other`, count included.
  void AppendMessage(Message& other);
  /// Appends the payload of the next nested message to `target`. A count that is cut short or
  /// exceeds what remains fails this stream and appends nothing.
  void ExtractMessage(Message& target);

  /// When the message was received or queued.
  Time GetIOTime() const { return mIOTime; }
  void SetIOTime(Time time) { mIOTime = time; }

  /// The handle of the sending station, kept for the replication layer.
  uint32_t GetSourceStation() const { return mSourceStation; }
  void SetSourceStation(uint32_t handle) { mSourceStation = handle; }

  /// The message holds its source open for as long as it lives. Null is ignored.
  EndPoint* GetSourceEndPoint() const { return mSourceEndPoint; }
  void SetSourceEndPoint(EndPoint* endPoint);

 private:
  bool HasHeader() const { return GetLength() >= kHeaderSize; }

  qResult mLastError = Result::kSuccess;
  Time mIOTime;
  uint32_t mSourceStation = 0;
  EndPoint* mSourceEndPoint = nullptr;
};

}  // namespace Dideze
