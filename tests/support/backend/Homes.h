#pragma once

/// An Internet inside this process and its children, with two homes on it. Each home's router
/// translates addresses and lets in only answers, as those that are sold do. It takes the commands
/// `ip` and `nft` and no privileges. Make it before the process has a second thread.
class Homes {
 public:
  static constexpr const char* kInternet = "internet";
  static constexpr const char* kInternetAddress = "203.0.113.1";
  /// The machines. The homes use the same private addresses.
  static constexpr const char* kFirst = "first";
  static constexpr const char* kFirstToo = "first_too";
  static constexpr const char* kSecond = "second";
  /// Of the first home's router.
  static constexpr const char* kOutsideAddress = "203.0.113.11";

  /// It leaves the process on the Internet.
  Homes();

  /// Moves the calling thread, with the threads and processes that it starts from then on.
  static void Enter(const char* place);
  /// Has the first home's router pass two ports on to kFirstToo, also from within the home.
  static void Forward(int port);
};
