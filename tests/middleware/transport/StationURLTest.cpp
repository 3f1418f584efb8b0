#include "middleware/support/MiddlewareTest.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {
namespace {

TEST(InetAddress, ParsesPrintsAndOrders) {
  LogCapture log;
  EXPECT_EQ(InetAddress().ToStr(), "0.0.0.0:0");
  EXPECT_EQ(InetAddress("localhost", 9104).ToStr(), "127.0.0.1:9104");
  EXPECT_EQ(InetAddress("255.255.255.255", 0).GetAddress(), InetAddress::kBroadcast);
  EXPECT_LT(InetAddress("192.168.0.1", 2), InetAddress("10.0.0.1", 1));
  EXPECT_LT(InetAddress("10.0.0.1", 1), InetAddress("10.0.0.1", 2));

  InetAddress address;
  address.SetNetworkAddress(InetAddress::String2Address("10.0.0.2"));
  EXPECT_EQ(address.GetAddress(), 0x0A000002u);
  EXPECT_FALSE(address.SetAddress(std::string(256, 'a')));
  EXPECT_EQ(address.GetAddress(), InetAddress::kBroadcast);
}

TEST(StationURL, WritesItsFieldsInAFixedOrder) {
  StationURL url;
  EXPECT_EQ(url.GetURL(), "rudp:/");
  url.SetAddress("10.0.0.2");
  url.SetPortNumber(5000);
  EXPECT_EQ(url.GetURL(), "rudp:/address=10.0.0.2;port=5000");

  url.SetStreamID(1);
  url.SetPrincipalID(0xFFFFFFFF);
  url.SetBackEndConnectionID(7);
  url.Set("z", "text", false);
  url.Set("port", "x", true);
  EXPECT_EQ(url.GetURL(), "rudp:/address=10.0.0.2;port=5000;z=text;BECID=7;PID=-1;sid=1#port=x");
  EXPECT_EQ(StationURL(url.GetURL()).GetPrincipalID(), 0xFFFFFFFF);

  url.Set("long", std::string(5000, 'x'), false);
  EXPECT_GT(url.GetURL().size(), 5000u);
}

TEST(StationURL, KeepsItsTextUntilANumberIsReadOrAFieldSet) {
  const std::string text = "rudps:/address=10.0.0.2;port=60001;CID=1;PID=2;sid=1;stream=3;type=2";
  StationURL url(text);
  EXPECT_EQ(url.GetURLType(), StationURL::URLType::RUDPS);
  EXPECT_EQ(url.GetAddress(), "10.0.0.2");
  EXPECT_EQ(url.GetURL(), text);

  EXPECT_EQ(url.GetPrincipalID(), 2u);
  EXPECT_EQ(url.GetURL(), "rudps:/address=10.0.0.2;port=60001;CID=1;sid=1;stream=3;type=2;PID=2");
  EXPECT_NE(url, StationURL(text));
}

TEST(StationURL, TruncatesAndClampsNumbers) {
  const StationURL url("udp:/port=70000;sid=300;PID=99999999999;CID=abc");
  EXPECT_EQ(url.GetPortNumber(), 4464);
  EXPECT_EQ(url.GetStreamID(), 44);
  EXPECT_EQ(url.GetPrincipalID(), 2147483647u);
  EXPECT_EQ(url.GetConnectionID(), 0u);
  EXPECT_EQ(url.GetParamValue("absent", 9), 9u);
}

TEST(StationURL, AMalformedTextStaysInvalidAndUnchanged) {
  for (const char* text : {"rudp:/", "rudp:/a=1;", "rudp:/a=1#b=2", "rudp:/#address=no.such"}) {
    EXPECT_TRUE(StationURL(text).IsValid()) << text;
  }
  for (const char* text :
       {"", "Rudp:/", "tcp:/port=5", "r udp:/", "rudp:/;", "rudp:/a=1;;b=2", "rudp:/a=1#b=2#c=3",
        "rudp:/address=", "rudp:/a==b", "rudp:/a=b=c", "rudp:/a", "rudp:/port=5;sid=1;=x"}) {
    const StationURL url(text);
    url.GetStreamID();
    EXPECT_EQ(url.GetURL(), text);
    EXPECT_FALSE(url.IsValid()) << text;
  }
}

TEST(StationURL, AsksNoNameServerAboutAHost) {
  LogCapture log;
  EXPECT_FALSE(StationURL("rudp:/address=some.host;port=5").IsValid());
  EXPECT_THAT(log.Take(), testing::IsEmpty());
}

TEST(StationURL, AssignmentReplacesEverything) {
  StationURL url("rudp:/address=10.0.0.1;PID=1");
  ASSERT_TRUE(url.IsValid());
  url = StationURL("udp:/port=2");
  EXPECT_EQ(url.GetAddress(), "");
  EXPECT_EQ(url.GetPrincipalID(), 0u);

  std::string scheme;
  EXPECT_TRUE(url.GetScheme(&scheme));
  EXPECT_EQ(scheme, "udp");
  EXPECT_EQ(StationURL("r udp:/").GetScheme(&scheme), Result::kInvalidURL);
}

}  // namespace
}  // namespace Dideze
