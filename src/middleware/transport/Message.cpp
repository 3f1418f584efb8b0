#include "middleware/transport/Message.h"

#include "middleware/transport/EndPoint.h"

namespace Dideze {

Message::Message(Ref<Buffer> buffer) : ByteStream(std::move(buffer)) { SetToBegining(); }

Message::~Message() {
  if (mSourceEndPoint) mSourceEndPoint->Close();
}

bool Message::IsValid() {
  SetSize();
  return HasHeader();
}

Buffer* Message::GetBuffer() {
  SetSize();
  return ByteStream::GetBuffer();
}

void Message::SetSize() {
  if (!HasHeader()) return;
  ByteStream::GetBuffer()->AppendData(ToWire(GetPayloadSize()).data(), kHeaderSize, 0);
}

uint32_t Message::GetSize() {
  SetSize();
  return GetPayloadSize();
}

std::span<const uint8_t> Message::GetPayload() const {
  if (!HasHeader()) return {};
  return ByteStream::GetBuffer()->GetContent().subspan(kHeaderSize);
}

void Message::Clear() {
  ByteStream::Clear();
  Append(uint32_t{0});
  SetPosition(kHeaderSize);
  mIOTime = Time();
}

void Message::SetToBegining() {
  mLastError = Result::kSuccess;
  if (SetPosition(kHeaderSize)) return;
  SetPosition(GetLength());
  SetError();
}

qResult Message::GetLastError() {
  if (HasError()) mLastError = Result::kBufferOverflow;
  return mLastError;
}

void Message::AddDataFromMessage(const Message& other) {
  ByteStream::GetBuffer()->AppendData(other.GetPayload());
}

void Message::AppendMessage(Message& other) { *this << *other.GetBuffer(); }

void Message::ExtractMessage(Message& target) {
  uint32_t size = 0;
  if (Extract(&size)) target.ByteStream::GetBuffer()->AppendData(ExtractView(size));
}

void Message::SetSourceEndPoint(EndPoint* endPoint) {
  if (!endPoint) return;
  endPoint->Open();
  if (EndPoint* previous = std::exchange(mSourceEndPoint, endPoint)) previous->Close();
}

}  // namespace Dideze
