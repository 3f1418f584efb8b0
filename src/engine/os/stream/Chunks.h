#pragma once

#include <optional>
#include <string_view>

#include "engine/os/BinStream.h"

// Readers of RIFF-style files. The stream gives the byte order and must outlive them.

struct ChunkHeader {
  /// Four characters; for a "RIFF" or "LIST" chunk, its list type.
  String id;
  /// Where the data starts in the stream and how long it is, both without the list type. The size
  /// is cut to what the enclosing chunk really holds.
  int offset = 0;
  int size = 0;
  bool isList = false;
};

/// Walks the sub-chunks of one list chunk.
class IListChunk {
 public:
  /// Reads the outer chunk's header at the stream's position; anything but a list fails the stream.
  explicit IListChunk(BinStream& stream);
  /// Walks the current sub-chunk of `parent`, which has none of its own unless it is a list.
  explicit IListChunk(const IListChunk* parent);

  const ChunkHeader& Header() const { return mHeader; }
  BinStream& Stream() const { return mStream; }
  /// The sub-chunk that `Next` last found, or null.
  const ChunkHeader* Current() const { return mCurrent ? &*mCurrent : nullptr; }

  /// Goes back to before the first sub-chunk.
  void Reset();
  /// Moves to the next sub-chunk, or the next one with that id. Null when there is none.
  const ChunkHeader* Next();
  const ChunkHeader* Next(std::string_view id);

 private:
  BinStream& mStream;
  ChunkHeader mHeader;
  std::optional<ChunkHeader> mCurrent;
  int64_t mNextOffset = 0;
};

/// A stream limited to the data of a list's current sub-chunk. It keeps its own position, so it
/// stays good while the list moves on.
class IDataChunk : public BinStream {
 public:
  explicit IDataChunk(const IListChunk& list);

  String Name() const override { return mStream.Name(); }
  int Tell() const override { return mPosition; }
  int Size() const override { return mHeader.size; }

 protected:
  bool ReadImpl(void* data, int bytes) override;
  bool WriteImpl(const void*, int) override { return false; }
  bool SeekImpl(int position) override;

 private:
  BinStream& mStream;
  ChunkHeader mHeader;
  int mPosition = 0;
};
