#pragma once

#include <string_view>

/// Decodes one kind of file for a StandardStream, which owns it. A reader tells the stream the
/// format with InitInfo and then offers it samples with ConsumeData, both from inside Poll.
class StreamReader {
 public:
  virtual ~StreamReader() = default;

  /// Decodes for about this much processor time, or until the stream takes no more.
  virtual void Poll(float budgetMs) = 0;
  /// The next samples offered start at this one.
  virtual void Seek(int sample) = 0;
  /// The stream has taken the last sample.
  virtual bool Done() const = 0;

  void EnableReads(bool on) { mReadsEnabled = on; }
  /// The reader cannot go on.
  bool Fail() const { return mFailed; }

 protected:
  bool ReadsEnabled() const { return mReadsEnabled; }
  /// Warns the first time.
  void SetFailed(std::string_view why);

 private:
  bool mReadsEnabled = true;
  bool mFailed = false;
};
