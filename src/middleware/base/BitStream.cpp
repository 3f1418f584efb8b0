#include "middleware/base/BitStream.h"

#include <algorithm>

namespace Dideze {
namespace {

uint8_t MaskOf(uint64_t bit) { return 0x80 >> bit % 8; }

bool GetBit(const uint8_t* bytes, uint64_t bit) { return bytes[bit / 8] & MaskOf(bit); }

/// For bits that are written in order: the first of a byte clears the others.
void PutBit(uint8_t& byte, uint64_t bit, bool value) {
  if (bit % 8 == 0) byte = 0;
  if (value) byte |= MaskOf(bit);
}

}  // namespace

void BitStream::Init() {
  mPosition = 0;
  mLength = 0;
  mError = false;
}

bool BitStream::CanExtract(uint64_t bits) const {
  // The buffer is shared, so it may have shrunk since the length was taken.
  const uint64_t length = std::min(mLength, uint64_t{mBuffer->GetContentSize()} * 8);
  return mPosition <= length && bits <= length - mPosition;
}

void BitStream::AppendRaw(const void* data, uint64_t bits) {
  for (uint64_t bit = 0; bit < bits; ++bit)
    AppendBit(GetBit(static_cast<const uint8_t*>(data), bit));
  mPosition = mLength;
  mBuffer->SetContentSize(static_cast<uint32_t>((mLength + 7) / 8));
}

void BitStream::AppendBit(bool bit) {
  PutBit((*mBuffer)[static_cast<uint32_t>(mLength / 8)], mLength, bit);
  ++mLength;
}

bool BitStream::ExtractRaw(void* data, uint64_t bits) {
  if (!CanExtract(bits)) {
    mError = true;
    return false;
  }
  for (uint64_t bit = 0; bit < bits; ++bit) {
    PutBit(static_cast<uint8_t*>(data)[bit / 8], bit,
           GetBit(mBuffer->GetContentPtr(), mPosition++));
  }
  return true;
}

BitStream& BitStream::operator<<(const Buffer& buffer) {
  *this << buffer.GetContentSize();
  AppendRaw(buffer.GetContentPtr(), uint64_t{buffer.GetContentSize()} * 8);
  return *this;
}

BitStream& BitStream::operator>>(Buffer& buffer) {
  uint32_t size = 0;
  *this >> size;
  const uint64_t bits = uint64_t{size} * 8;
  if (!CanExtract(bits)) mError = true;
  if (mError) return *this;

  if (size > 0) buffer.Resize(size);
  ExtractRaw(buffer.GetContentPtr(), bits);
  buffer.SetContentSize(size);
  return *this;
}

BitStream& BitStream::operator>>(BitStream& stream) {
  *this >> *stream.mBuffer;
  if (!mError) stream.AdjustLength();
  return *this;
}

}  // namespace Dideze
