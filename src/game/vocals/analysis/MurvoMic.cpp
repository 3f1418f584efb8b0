#include "game/vocals/analysis/MurvoMic.h"

#include <algorithm>

#include "engine/obj/TaskMgr.h"
#include "engine/os/file/Path.h"
#include "engine/os/stream/FileStream.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/stream/WaveFile.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "game/vocals/analysis/VocalEvaluator.h"
#include "platform/machine/Storage.h"

namespace {

constexpr int kSpeechRate = 8000;
constexpr int kRateWithoutMic = 16000;
constexpr size_t kMaxFrameSamples = 8192;
/// About five minutes, so that recording does not stall a frame to grow.
constexpr size_t kRecordingSamples = 14 * 1024 * 1024;

// What counts as full loudness.
constexpr float kFullPitchLevel = 500.0f;
constexpr float kFullSpeechPower = 10.0f;

}  // namespace

MurvoMic::MurvoMic(int slot) : mSlot(slot) {
  const DataNode& record = DataVariable("do_record");
  const DataNode& file = DataVariable("playback_file");
  SetInputFile(file.IsText() ? file.Str() : "");
  if (!mInputFile && record.Type() == kDataInt && record.Int() != 0) {
    mRecording.emplace().reserve(kRecordingSamples);
  }
}

MurvoMic::~MurvoMic() {
  if (!mRecording) return;
  const String path = FileMakePath(platform::UserFolder(), kRecordingFile);
  if (!WriteWav(path, mSampleRate, *mRecording)) Warn("Can't write %s", path);
}

Mic* MurvoMic::GetMic() const { return TheSynth->GetMic(mSlot); }

void MurvoMic::SetMute(bool mute) {
  if (Mic* mic = GetMic()) mic->SetMute(mute);
}

int MurvoMic::SetInputFile(std::string_view name) {
  mInputFile = name.empty() ? std::nullopt : ReadInputFile(name);
  if (mInputFile) {
    mRecording.reset();
    mSampleRate = mInputFile->sampleRate;
  } else {
    mSampleRate = GetMic() ? GetMic()->GetSampleRate() : kRateWithoutMic;
  }
  mPitchDetector.emplace(mSampleRate);
  mInterpreter.emplace(mSampleRate, kSpeechRate);
  return mSampleRate;
}

std::optional<MurvoMic::InputFile> MurvoMic::ReadInputFile(std::string_view name) {
  constexpr uint32_t kHighestRate = 192000;
  FileStream in(name, FileStream::kRead, /*littleEndian=*/true);
  WaveFile wave(in);
  const WaveFile::Format& format = wave.GetFormat();
  if (wave.IsPcm16() && format.channels == 1 && format.sampleRate >= kSpeechRate &&
      format.sampleRate <= kHighestRate) {
    InputFile file{static_cast<int>(format.sampleRate), std::vector<int16_t>(wave.NumSamples())};
    WaveFileData data(wave);
    data.ReadSamples(file.samples);
    if (!data.Fail()) return file;
  }
  Warn("%s is no WAVE file of 16-bit mono samples at %i Hz or more", name, kSpeechRate);
  return std::nullopt;
}

void MurvoMic::StartDetection() {
  if (mInputFile) mInputFile->frameBegin = mInputFile->frameEnd = 0;
}

void MurvoMic::Update() { mInputFile ? UpdateFromFile() : UpdateFromMic(); }

void MurvoMic::UpdateFromMic() {
  Mic* mic = GetMic();
  if (mic) {
    const int dropped = mic->GetDroppedSamples();
    std::span<const int16_t> samples = mic->GetBuf();
    samples = samples.first(std::min(samples.size(), kMaxFrameSamples));
    Analyze(samples);
    Record(dropped, samples);
  }
  if (!mic || mic->GetType() == Mic::kDisconnected) {
    mPitch = mLoudness = 0.0f;
    mSpeech = {};
  }
}

void MurvoMic::UpdateFromFile() {
  InputFile& file = *mInputFile;
  Analyze(std::span(file.samples).subspan(file.frameBegin, file.frameEnd - file.frameBegin));
  file.frameBegin = file.frameEnd;
  const size_t limit = std::min(file.frameBegin + kMaxFrameSamples, file.samples.size());
  const double due = TheTaskMgr->VideoSeconds() * file.sampleRate;
  file.frameEnd = static_cast<size_t>(std::clamp<double>(due, file.frameBegin, limit));
}

void MurvoMic::Analyze(std::span<const int16_t> samples) {
  float loudness = 0.0f;
  if (mMode == kSpeechMode) {
    const float power = VocalEvaluator::EvaluateFrame(*mInterpreter, samples, mSpeech);
    mPitch = 0.0f;
    loudness = power / (kFullSpeechPower * mVolumeClamp);
  } else {
    // Speech is judged over more than a frame, and begins with what is heard before it.
    mInterpreter->AnalyzeFrame(samples);
    const auto [note, level] = mPitchDetector->AnalyzeBlock(samples);
    mPitch = note;
    loudness = level / (kFullPitchLevel * mVolumeClamp);
  }
  loudness = std::clamp(loudness, 0.0f, 1.0f);
  const float speed = loudness > mLoudness ? 0.3f : 0.1f;
  mLoudness = speed * loudness + (1.0f - speed) * mLoudness;
}

void MurvoMic::Record(int droppedSamples, std::span<const int16_t> samples) {
  constexpr int kLongestGap = 47999;
  if (!mRecording || TheTaskMgr->VideoSeconds() < 0.0f) return;
  if (droppedSamples > 0 && droppedSamples <= kLongestGap) {
    mRecording->insert(mRecording->end(), droppedSamples, 0);
  }
  mRecording->insert(mRecording->end(), samples.begin(), samples.end());
}
