#include "engine/os/file/BufFile.h"
#include "engine/os/file/StreamChecksum.h"
#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/Chunks.h"
#include "engine/os/stream/Compress.h"
#include "engine/os/stream/FileStream.h"
#include "engine/os/stream/MemStream.h"
#include "support/EngineTest.h"

using namespace std::string_view_literals;
using testing::ElementsAre;
using Files = EngineTest;

namespace {

std::span<const uint8_t> BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

/// A list with an odd-sized chunk, a nested list, and a last chunk that claims too much.
constexpr auto kRiff =
    "RIFF\x36\0\0\0WAVE"
    "fmt \x03\0\0\0xyz\0"
    "LIST\x10\0\0\0adtl"
    "labl\x04\0\0\0\x07\0\0\0"
    "data\xff\xff\xff\xffsample"sv;

}  // namespace

TEST_F(Files, StreamWhatWasWrittenAndFailPastTheEnd) {
  {
    FileStream out("numbers", FileStream::kWrite);
    out << int32_t{0} << "ab";
    out.Seek(0);
    out << int32_t{0x01020304};
    out.Flush();
    EXPECT_FALSE(out.Fail());
  }
  EXPECT_EQ(mDisc.Read("numbers"), "\1\2\3\4\0\0\0\2ab"sv);

  FileStream in("numbers", FileStream::kRead, true);
  EXPECT_EQ(in.Get<int32_t>(), 0x04030201);
  EXPECT_EQ(in.Get<int64_t>(), 0);
  EXPECT_TRUE(in.Fail());
}

TEST_F(Files, ThatAreMissingOrFoldersDoNotOpen) {
  mDisc.Write("folder/file", "");
  for (const char* path : {"", "missing", "folder"}) {
    EXPECT_FALSE(NewFile(path)) << path;
    EXPECT_TRUE(FileStream(path, FileStream::kRead).Fail()) << path;
  }
}

TEST_F(Files, ReportAFullDisk) {
  FileStream out("/dev/full", FileStream::kWrite);
  out << int32_t{1};
  out.Flush();
  EXPECT_TRUE(out.Fail());
}

TEST_F(Files, AreCheckedAgainstTheChecksumTable) {
  mDisc.Write("sums", "a9993e364706816aba3e25717850c26c9cd0d89d  songs/a/a.mid\nnonsense\n");
  SetFileChecksumData(ReadFileChecksums("sums"));
  EXPECT_EQ(mWarnings.Take("sums, line 2"), 1);

  const auto check = [](std::string_view file, bool byName, std::string_view ending) {
    StreamChecksum checksum;
    const bool listed = checksum.Begin(file, byName);
    checksum.Update(BytesOf("a"));
    checksum.Update(BytesOf(ending));
    checksum.End();
    checksum.Validate();
    return listed;
  };
  EXPECT_TRUE(check("./songs/a/a.mid", false, "bc"));
  EXPECT_TRUE(check("elsewhere/a.mid", true, "bc"));
  EXPECT_FALSE(check("elsewhere/a.mid", false, "anything"));
  EXPECT_DEATH(check("songs/a/a.mid", false, "bd"), "Checksum failure for file songs/a/a.mid");
}

TEST(BufFile, ReadsNoFurtherThanItsBlock) {
  BufFile file(BytesOf("abcdef"));
  char text[8] = {};
  int moved = 0;
  file.Seek(4);
  EXPECT_TRUE(file.ReadAsync(text, 7) && file.ReadDone(moved));
  EXPECT_EQ(std::string_view(text, moved), "ef");

  EXPECT_EQ(file.Seek(100, File::kSeekCurrent), 100);
  EXPECT_TRUE(file.Eof());
  EXPECT_EQ(file.Read(text, 1), 0);
  file.Seek(-5);
  EXPECT_EQ(file.Tell(), 0);
}

TEST(MemStream, ScrambledBytesCanBeSkipped) {
  MemStream stream;
  stream.EnableWriteEncryption(7);
  stream << int32_t{1} << int32_t{2};
  stream.DisableEncryption();

  stream.Seek(0);
  stream.EnableReadEncryption();
  stream.Skip(sizeof(int32_t));
  EXPECT_EQ(stream.Get<int32_t>(), 2);
}

TEST(MemStream, OverwritesGrowsAndCompacts) {
  MemStream stream;
  stream << uint16_t{0x0102} << uint8_t{3};
  stream.Seek(2);
  stream << uint16_t{0x0405};
  stream.Seek(1);
  stream.Compact();
  EXPECT_THAT(stream.Bytes(), ElementsAre(2, 4, 5));
  EXPECT_EQ(stream.Get<uint8_t>(), 2);
}

TEST(Chunks, AreFoundByIdAndReadWithinTheirBounds) {
  BufStream stream(BytesOf(kRiff), true);
  IListChunk wave(stream);
  EXPECT_EQ(wave.Header().id, "WAVE");

  ASSERT_TRUE(wave.Next("adtl"));
  IListChunk labels(&wave);
  ASSERT_TRUE(labels.Next("labl"));
  IDataChunk label(labels);
  EXPECT_FALSE(labels.Next());
  ASSERT_TRUE(wave.Next("data"));
  EXPECT_EQ(wave.Current()->size, 6);
  EXPECT_EQ(label.Get<uint32_t>(), 7u);

  EXPECT_FALSE(wave.Next("fmt "));
  wave.Reset();
  ASSERT_TRUE(wave.Next("fmt "));
  IDataChunk format(wave);
  format.Get<uint32_t>();
  EXPECT_TRUE(format.Fail());
  EXPECT_FALSE(stream.Fail());
}

TEST(Chunks, OfADamagedFileStayInsideIt) {
  for (size_t damaged = 0; damaged < kRiff.size(); ++damaged) {
    String mutated(kRiff);
    mutated[damaged] = '\xff';
    for (const std::string_view file : {std::string_view(mutated), kRiff.substr(0, damaged)}) {
      BufStream stream(BytesOf(file), true);
      IListChunk list(stream);
      while (const ChunkHeader* chunk = list.Next()) {
        ASSERT_GE(chunk->size, 0);
        ASSERT_LE(chunk->offset + chunk->size, stream.Size());
      }
    }
  }
}

TEST(Compression, IsRawDeflateAndReportsErrors) {
  constexpr auto kStoredBlock = "\x01\x02\0\xfd\xffhi"sv;
  EXPECT_THAT(DecompressMem(BytesOf(kStoredBlock), 2).value(), ElementsAre('h', 'i'));
  EXPECT_FALSE(DecompressMem(BytesOf(kStoredBlock), 1));
  EXPECT_FALSE(DecompressMem(BytesOf(kStoredBlock.substr(0, 6)), 2));
  EXPECT_FALSE(DecompressMem(BytesOf("\x07"), 2));

  for (const size_t size : {0, 65536, 1'000'000}) {
    std::vector<uint8_t> data(size);
    uint32_t noise = 1;
    for (uint8_t& byte : data) byte = (noise = noise * 69069 + 1) >> 28;
    EXPECT_EQ(DecompressMem(CompressMem(data).value(), size), data);
  }
}
