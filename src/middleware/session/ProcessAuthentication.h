#pragma once

#include <atomic>
#include <tuple>

#include "middleware/base/String.h"

namespace Dideze {

class Message;
class ProductInfo;

/// What a joining process says of itself, so that the session master can tell whether the two are
/// compatible. It proves no identity. A value.
class ProcessAuthentication {
 public:
  enum Option : uint32_t { kAnyTitle = 0x2, kTransmitParseTree = 0x4 };

  /// The record of this process. `product` may be null.
  explicit ProcessAuthentication(const ProductInfo* product = nullptr, uint32_t options = 0);

  /// All stations of a session have the same title. The text is not copied.
  static void SetTitle(const char* title) { s_strTitle = title; }
  static const char* GetTitle() { return s_strTitle; }
  static uint32_t ComputeTitleChecksum(const char* title);

  bool Authenticate(const ProcessAuthentication& joiner, uint32_t acceptedOptions) const;
  bool TransmitParseTree() const { return m_uiOptions & kTransmitParseTree; }
  String ToString() const;

  void Add(Message& message) const;
  void Extract(Message& message);

 private:
  static inline std::atomic<const char*> s_strTitle = "";

  uint8_t m_byProtocolMajor = 2;
  uint8_t m_byProtocolMinor = 2;
  uint8_t m_byCapabilities = 0x0C;
  uint32_t m_uiVersion = 0;
  uint32_t m_uiBuild = 0;
  uint32_t m_uiOptions;
  uint32_t m_uiTitleChecksum = ComputeTitleChecksum(GetTitle());
};

/// A host's way to send a joiner the description of its classes. Installed and used under the
/// system lock.
class DynamicRunTimeInterface {
 public:
  static inline DynamicRunTimeInterface* s_pDynamicRunTimeInterface = nullptr;
  static DynamicRunTimeInterface* GetInstance() { return s_pDynamicRunTimeInterface; }

  virtual ~DynamicRunTimeInterface() = default;
  virtual void AddParseTree(Message& welcome) = 0;
  virtual void ExtractParseTree(Message& welcome) = 0;
};

}  // namespace Dideze
