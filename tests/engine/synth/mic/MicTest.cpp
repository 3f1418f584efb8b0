#include <cmath>
#include <cstdlib>
#include <numbers>
#include <thread>

#include "engine/math/Scalar.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/mic/MicMonitor.h"
#include "engine/synth/mic/usbmic/Descriptors.h"
#include "engine/synth/mic/usbmic/UsbMic.h"
#include "platform/audio/usb/VirtualMicrophone.h"
#include "platform/machine/Clock.h"
#include "support/audio/AudioTest.h"
#include "support/audio/Singer.h"

namespace {

using platform::UsbRequest;

struct FakeUI : Vtn::Object {
  FakeUI() { SetName("ui", ObjectDir::sMainDir); }
  DataNode Handle(DataArray* msg, bool) override {
    changes += msg->Sym(1) == "microphones_changed";
    return 0;
  }

  int changes = 0;
};

class MicTest : public AudioTest {
 protected:
  Mic& StartMic() {
    mAudio.Run(Singer::kSettleMs);
    JoypadAssociateUserAndPad(0, 0);
    TheSynth->AssignUSBMic(0, 0);
    TheSynth->GetMic(0)->StartPlayback();
    return *TheSynth->GetMic(0);
  }

  std::optional<Singer> mSinger{std::in_place};
};

TEST_F(MicTest, ASingerHearsThemselfWithoutAGapUntilMuted) {
  constexpr float kFundamental = 0.25f * 0.6f;
  mSinger->Sing(69);
  Mic& mic = StartMic();
  mAudio.Run(1000);
  for (int i = 0; i < 200; ++i) {
    mAudio.Run(100);
    ASSERT_NEAR(mic.GetBuf().size(), 800, 1);
    ASSERT_NEAR(mAudio.ToneLevel(440), kFundamental, 0.015) << i;
  }
  for (const float db : {-6.0f, -20.0f}) {
    mic.SetVolume(db);
    mAudio.Run(200);
    EXPECT_NEAR(mAudio.ToneLevel(440), kFundamental * DbToRatio(db), 0.005);
  }
  mic.SetVolume(-6);
  mic.SetGain(0.25f);
  mAudio.Run(200);
  EXPECT_NEAR(mAudio.ToneLevel(440), kFundamental / 4, 0.005);
  mic.SetMute(true);
  mAudio.Run(200);
  EXPECT_EQ(mAudio.Peak(), 0);
}

TEST_F(MicTest, TheMonitorRecoversFromAStall) {
  mSinger->Sing(69);
  StartMic();
  for (const int stallMs : {60, 150, 400}) {
    StepMs(stallMs);
    mAudio.Run(8000);
    EXPECT_GT(mAudio.ToneLevel(440), 0.12) << stallMs;
  }
}

// As a voice from another machine does.
TEST_F(MicTest, PacketsThatTakeLongerThanAFramePlayWithoutAGap) {
  constexpr int kRate = 8000;
  constexpr int kPacketMs = 20;
  constexpr double kHz = 200;  ///< Whole waves in a packet.
  std::vector<int16_t> packet(kRate * kPacketMs / 1000);
  for (size_t i = 0; i < packet.size(); ++i) {
    packet[i] = static_cast<int16_t>(8000 * std::sin(2 * std::numbers::pi * kHz * i / kRate));
  }
  for (const int framesPerSecond : {60, 45}) {
    MicMonitor monitor(kRate, false, 50);
    monitor.Poll(1);
    monitor.AddData(std::vector<int16_t>(monitor.GetStartFrames()));
    const double frameMs = 1000.0 / framesPerSecond;
    int packets = 0;
    for (double nowMs = frameMs; nowMs < 20'000; nowMs += frameMs) {
      mAudio.Run(frameMs, framesPerSecond);
      monitor.Poll(1);
      for (; (packets + 1) * kPacketMs <= nowMs; ++packets) monitor.AddData(packet);
      if (nowMs > 200) {
        ASSERT_GT(mAudio.ToneLevel(kHz), 0.24) << nowMs;
      }
    }
  }
}

TEST_F(MicTest, APulledMicrophoneFallsSilentAndTheSlotTakesAnother) {
  FakeUI ui;
  mSinger->Sing(69);
  Mic& mic = StartMic();
  mAudio.Run(500);
  Singer second;
  second.Sing(72);
  mSinger.reset();
  mAudio.Run(400);
  EXPECT_EQ(ui.changes, 2);
  EXPECT_EQ(Script("{synth is_mic_connected 0}").Int(), 0);
  EXPECT_TRUE(mic.GetBuf().empty());
  EXPECT_EQ(mAudio.Peak(300), 0);

  mAudio.Run(1000);
  EXPECT_EQ(ui.changes, 3);
  EXPECT_GT(mAudio.ToneLevel(523.25), 0.12);
}

TEST_F(MicTest, AMicrophoneThatWasStoppedWhilePulledOutStaysOffWhenItReturns) {
  Mic& mic = StartMic();
  mSinger.reset();
  mAudio.Run(100);
  mic.Stop();
  const Singer returned;
  mAudio.Run(Singer::kSettleMs + 100);
  EXPECT_EQ(mic.GetType(), Mic::kUSBMic);
  EXPECT_FALSE(mic.IsRunning());
}

TEST_F(MicTest, AssigningMovesAMicrophoneAndBadSlotsAnswerZero) {
  StartMic();
  JoypadAssociateUserAndPad(1, 2);
  TheSynth->AssignUSBMic(0, 1);
  Script("{synth start_mic 0} {synth start_mic 2} {synth start_mic 4} {synth stop_mic -1}");
  for (const int slot : {-1, 0, 2, 4}) {
    EXPECT_EQ(Script(MakeString("{synth is_mic_running %i}", slot)).Int(), slot == 2) << slot;
  }
  TheSynth->AssignUSBMic(0, 99);
  EXPECT_EQ(TheSynth->GetMic(2)->GetType(), Mic::kDisconnected);
}

TEST_F(MicTest, TheDriverTakesFourAndRefusesBadCalls) {
  const Singer others[4];
  mAudio.Run(450);
  EXPECT_EQ(TheSynth->GetNumConnectedMics(), 0);
  mAudio.Run(100);
  EXPECT_EQ(TheSynth->GetNumConnectedMics(), 4);

  micOpenParam format{.bufferMs = 100, .sampleRate = 16000};
  EXPECT_EQ(micOpen(4, &format), usbmic::kNoSuchMic);
  EXPECT_EQ(micOpen(1, &format), usbmic::kBadArgument);
  format.sampleRate = 8000;
  const int handle = micOpen(1, &format);
  EXPECT_EQ(micOpen(1, &format), usbmic::kAlreadyOpen);

  StepMs(1000);
  int16_t samples[4096];
  int bytes = 11;
  EXPECT_EQ(micRead(handle, samples, &bytes), usbmic::kOk);
  EXPECT_EQ(bytes, 10);
  bytes = sizeof samples;
  micRead(handle, samples, &bytes);
  EXPECT_NEAR(bytes, 2 * 8 * 104, 70) << "only the buffer's length is kept";

  EXPECT_EQ(micClose(handle), usbmic::kOk);
  EXPECT_GT(micOpen(1, &format), handle);
  EXPECT_EQ(micSetMute(handle, true), usbmic::kNoSuchMic);
}

TEST(UsbDescriptorsTest, DamageIsRejectedOrHarmless) {
  std::vector<uint8_t> good(112);
  platform::VirtualMicrophone({}).Control({UsbRequest::kGetDescriptor, 0x0200}, good);
  const std::optional<usbmic::Layout> layout = usbmic::AnalyzeConfiguration(good);
  ASSERT_TRUE(layout);
  EXPECT_EQ(layout->volumeChannel, 0);
  EXPECT_EQ(layout->alternateSetting, 1);

  const auto accepts = [&good](size_t offset, int value) {
    std::vector<uint8_t> bytes = good;
    bytes[offset] = static_cast<uint8_t>(value);
    return usbmic::AnalyzeConfiguration(bytes).has_value();
  };
  EXPECT_FALSE(accepts(27, 0)) << "a length of 0";
  EXPECT_FALSE(accepts(43, 2)) << "a unit that feeds itself";
  EXPECT_FALSE(accepts(86, 2)) << "stereo";
  EXPECT_FALSE(accepts(94, 0xac)) << "no 48 kHz";
  for (size_t offset = 0; offset < good.size(); ++offset) {
    for (int value = 0; value < 256; ++value) accepts(offset, value);
  }
}

TEST(CaptureDevicesTest, TheMachinesDeviceStreamsAsAMicrophoneWhileAHostExists) {
  setenv("SDL_AUDIODRIVER", "dummy", /*overwrite=*/1);
  platform::Clock::SetStepped(false);
  std::optional<platform::UsbHost> host(std::in_place);
  const auto devices = host->TakeArrivals(platform::UsbMicrophone::kIds);
  ASSERT_EQ(devices.size(), 1u);
  uint8_t rate[] = {0x80, 0xbb, 0x00};
  ASSERT_TRUE(devices[0]->Control({UsbRequest::kSetEndpointControl, 0x0100, 0x81}, rate));
  int16_t packet[48];
  while (devices[0]->ReadPacket(0x81, packet) == 0) std::this_thread::yield();
  host.reset();
  EXPECT_FALSE(devices[0]->IsAttached());
}

struct NullMicTest : AudioTest {
  NullMicTest() : AudioTest("(use_null_synth 1)") {}
};

TEST_F(NullMicTest, HearsNoiseAtThePaceOfTheClock) {
  Mic& mic = *TheSynth->GetMic(3);
  EXPECT_TRUE(mic.GetBuf().empty());
  StepMs(100);
  EXPECT_NEAR(mic.GetBuf().size(), 1600, 1);
  StepMs(5000);
  EXPECT_EQ(mic.GetBuf().size(), 10000u);
}

}  // namespace
