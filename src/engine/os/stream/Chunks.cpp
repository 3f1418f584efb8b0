#include "engine/os/stream/Chunks.h"

#include <algorithm>

namespace {

constexpr int kIdBytes = 4;
constexpr int kHeaderBytes = 8;

String ReadId(BinStream& in) {
  String id(kIdBytes, '\0');
  in.Read(id.data(), kIdBytes);
  return id;
}

/// Reads the header of a chunk that may reach as far as `end`.
ChunkHeader ReadHeader(BinStream& in, int end) {
  ChunkHeader header{.id = ReadId(in)};
  const int64_t size = in.Get<uint32_t>();
  header.offset = in.Tell();
  header.size = static_cast<int>(std::min<int64_t>(size, end - header.offset));
  header.isList = (header.id == "RIFF" || header.id == "LIST") && header.size >= kIdBytes;
  if (header.isList) {
    header.id = ReadId(in);
    header.offset += kIdBytes;
    header.size -= kIdBytes;
  }
  return header;
}

}  // namespace

IListChunk::IListChunk(BinStream& stream)
    : mStream(stream), mHeader(ReadHeader(stream, stream.Size())) {
  if (!mHeader.isList) stream.SetFailed("not a RIFF file");
  Reset();
}

IListChunk::IListChunk(const IListChunk* parent)
    : mStream(parent->mStream), mHeader(parent->mCurrent.value_or(ChunkHeader())) {
  Reset();
}

void IListChunk::Reset() {
  mCurrent.reset();
  mNextOffset = mHeader.offset;
}

const ChunkHeader* IListChunk::Next() {
  mCurrent.reset();
  const int end = mHeader.offset + mHeader.size;
  if (!mHeader.isList || mNextOffset + kHeaderBytes > end) return nullptr;

  mStream.Seek(static_cast<int>(mNextOffset));
  ChunkHeader header = ReadHeader(mStream, end);
  if (mStream.Fail()) return nullptr;
  const int padding = header.size % 2;
  mNextOffset = int64_t{header.offset} + header.size + padding;
  mCurrent = std::move(header);
  return Current();
}

const ChunkHeader* IListChunk::Next(std::string_view id) {
  while (Next() && mCurrent->id != id) continue;
  return Current();
}

IDataChunk::IDataChunk(const IListChunk& list)
    : BinStream(list.Stream().LittleEndian()),
      mStream(list.Stream()),
      mHeader(list.Current() ? *list.Current() : ChunkHeader()) {
  if (!list.Current()) SetFailed("there is no such chunk");
}

bool IDataChunk::ReadImpl(void* data, int bytes) {
  if (bytes > Size() - mPosition) return false;
  const int offset = mHeader.offset + mPosition;
  if (mStream.Tell() != offset) mStream.Seek(offset);
  mStream.Read(data, bytes);
  mPosition += bytes;
  return !mStream.Fail();
}

bool IDataChunk::SeekImpl(int position) {
  mPosition = position;
  return true;
}
