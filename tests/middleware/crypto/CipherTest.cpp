#include "middleware/core/CallContext.h"
#include "middleware/core/Scheduler.h"
#include "middleware/crypto/KerberosEncryption.h"
#include "middleware/crypto/MD5.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using CipherTest = MiddlewareTest;

std::string Hex(std::span<const uint8_t> bytes) { return Key(bytes).ToString().Str(); }

std::string Checksum(const ChecksumAlgorithm& algorithm, std::span<const uint8_t> data) {
  Buffer buffer(data);
  EXPECT_TRUE(algorithm.AppendChecksum(&buffer));
  return Hex(buffer.GetContent().subspan(data.size()));
}

TEST_F(CipherTest, MD5MatchesRfc1321) {
  EXPECT_EQ(Checksum(MD5Checksum(), {}), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Checksum(MD5Checksum(), AsBytes("message digest")), "f96b697d7cb7938d525a2f31aaf161d0");
  MD5 md5;
  md5.update(AsBytes("a")).update(AsBytes("bc")).finalize();
  EXPECT_EQ(Hex(md5.update(AsBytes("d")).finalize()), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_THAT(mLog.Take(),
              testing::ElementsAre("(Error) MD5::update:  Can't update a finalized digest!"));
}

TEST_F(CipherTest, HmacMatchesRfc2104AndNeedsAKey) {
  HMACChecksum hmac;
  Buffer buffer;
  EXPECT_FALSE(hmac.SetKey(Key(Bytes(7))) || hmac.AppendChecksum(&buffer));
  hmac.SetKey(Key(Bytes(16, 0xAA)));
  EXPECT_EQ(Checksum(hmac, Bytes(50, 0xDD)), "56be34521d144c88dbb8c733f0e8b3f6");
  hmac.SetKey(Key(Bytes(16, 0x0B)));
  EXPECT_EQ(Checksum(hmac, AsBytes("Hi There")), "9294727a3638bb1c13f48ef8158bfc9d");
}

TEST_F(CipherTest, AReducedChecksumFoldsItsSurplus) {
  MD5Checksum md5;
  EXPECT_EQ(md5.ReduceChecksumLength(200), 16u);
  EXPECT_EQ(md5.ReduceChecksumLength(14), 14u);
  // The digest ends in e1 7f 72, whose exclusive or is ec.
  EXPECT_EQ(Checksum(md5, AsBytes("abc")), "900150983cd24fb0d6963f7d28ec");
  Buffer tooShort(Bytes(13)), wrong(Bytes(15));
  EXPECT_FALSE(md5.RemoveChecksum(&tooShort) || md5.RemoveChecksum(&wrong));
  EXPECT_EQ(tooShort.GetContentSize(), 13u);
  EXPECT_EQ(wrong.GetContentSize(), 1u);
}

TEST_F(CipherTest, Rc4MatchesRfc6229AndRestartsForEveryBuffer) {
  RC4Encryption rc4;
  EXPECT_TRUE(rc4.SetKey(Key(Bytes{1, 2, 3, 4, 5})));
  EXPECT_FALSE(rc4.SetKey(Key(Bytes(4))) || rc4.SetKey(Key(Bytes(65))));
  Buffer buffer(Bytes(272));
  EXPECT_TRUE(rc4.Encrypt(&buffer));
  EXPECT_EQ(Hex(buffer.GetContent().first(16)), "b2396305f03dc027ccc3524a0a1118a8");
  EXPECT_EQ(Hex(buffer.GetContent().last(16)), "1cfcf62b03eddb641d77dfcf7f8d8c93");
  EXPECT_TRUE(rc4.Decrypt(&buffer));
  EXPECT_EQ(BytesOf(buffer), Bytes(272));
}

TEST_F(CipherTest, TheDefaultKeyIsASetting) {
  TextSetting& setting = RC4Encryption::DefaultKeySetting();
  const String original = setting.GetValue();
  EXPECT_EQ(RC4Encryption().GetKey().GetLength(), 5u);
  setting.SetValue("other");
  EXPECT_EQ(RC4Encryption().GetKey(), Key(AsBytes("other")));
  setting.SetValue("no");
  Buffer buffer;
  EXPECT_FALSE(RC4Encryption().Encrypt(&buffer));
  setting.SetValue(original);
}

TEST_F(CipherTest, ATicketOpensOnlyUnalteredAndUnderItsKey) {
  const Key key(AsBytes("eight by"));
  const Buffer plain(AsBytes("ticket"));
  Buffer sealed, opened;
  ASSERT_TRUE(KerberosEncryption::Encrypt(plain, &sealed, key));

  RC4Encryption rc4;
  HMACChecksum hmac;
  Buffer enciphered;
  ASSERT_TRUE(rc4.SetKey(key) && hmac.SetKey(key) && rc4.Encrypt(plain, &enciphered));
  EXPECT_EQ(Hex(sealed.GetContent()),
            Hex(enciphered.GetContent()) + Checksum(hmac, enciphered.GetContent()));

  for (uint32_t i = 0; i < sealed.GetContentSize(); ++i) {
    Buffer altered = sealed;
    altered[i] ^= 1;
    EXPECT_FALSE(KerberosEncryption::Decrypt(altered, &opened, key));
  }
  EXPECT_FALSE(KerberosEncryption::Decrypt(sealed, &opened, Key(Bytes(8))));
  EXPECT_FALSE(KerberosEncryption().Decrypt(sealed, &opened));
  EXPECT_EQ(opened.GetContentSize(), 0u);
  EXPECT_TRUE(KerberosEncryption::Decrypt(sealed, &opened, key));
  EXPECT_EQ(opened, plain);
}

TEST_F(CipherTest, AKeyIsTheIteratedDigestHoweverTheWorkIsSliced) {
  MD5::Digest expected = MD5().update(AsBytes("secret")).finalize();
  for (uint32_t i = 1; i < MD5KeyDerivation::kBaseIterations + 3; ++i) {
    expected = MD5().update(expected).finalize();
  }
  const uint32_t principal = MD5KeyDerivation::kIterationModulus + 3;
  EXPECT_EQ(KerberosEncryption::CreateKey(principal, "secret"), Key(expected));

  KeyCache cache;
  const auto countSlices = [&] {
    CallContext call;
    Key key;
    EXPECT_TRUE(MD5KeyDerivation().CreateKey(&call, principal, "secret", &key, &cache));
    EXPECT_FALSE(KerberosEncryption::InitializeKey(&call, "busy", &key));
    int slices = 0;
    for (; call.CallIsInProgress(); ++slices) Scheduler::SingleThreadDispatch(0);
    EXPECT_EQ(key, Key(expected));
    return slices;
  };
  EXPECT_GT(countSlices(), 1);
  EXPECT_EQ(countSlices(), 1);
  Key key;
  EXPECT_FALSE(cache.RetrieveKey(MD5KeyDerivation::kBaseIterations + 3, AsBytes("other"), &key));
}

TEST_F(CipherTest, AnAbandonedDerivationWritesNothing) {
  CallContext call;
  Key key;
  ASSERT_TRUE(KerberosEncryption::InitializeKey(&call, "secret", &key));
  call.Abandon();
  Dispatch();
  EXPECT_EQ(key.GetLength(), 0u);
}

}  // namespace
}  // namespace Dideze
