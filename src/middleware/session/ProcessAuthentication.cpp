#include "middleware/session/ProcessAuthentication.h"

#include "middleware/rmc/Codec.h"
#include "middleware/rmc/ProductInfo.h"

namespace Dideze {

ProcessAuthentication::ProcessAuthentication(const ProductInfo* product, uint32_t options)
    : m_uiVersion(product ? product->GetVersion() : 0),
      m_uiBuild(product ? product->GetBuild() : 0),
      m_uiOptions(options) {}

uint32_t ProcessAuthentication::ComputeTitleChecksum(const char* title) {
  uint32_t sum = 0;
  for (; title && *title; ++title) sum += static_cast<signed char>(*title);
  return sum;
}

bool ProcessAuthentication::Authenticate(const ProcessAuthentication& joiner,
                                         uint32_t acceptedOptions) const {
  const auto revision = [](const ProcessAuthentication& record) {
    const uint32_t buildSeries = record.m_uiBuild >> 16;
    return std::tuple(record.m_byProtocolMajor, record.m_byProtocolMinor, record.m_uiVersion,
                      buildSeries);
  };
  return revision(joiner) == revision(*this) && (joiner.m_uiOptions & ~acceptedOptions) == 0 &&
         (joiner.m_uiOptions & kAnyTitle || joiner.m_uiTitleChecksum == m_uiTitleChecksum);
}

String ProcessAuthentication::ToString() const {
  return String::Formatted("Authentication info: %d,%d,%d,%d,%d,%d", m_byProtocolMajor,
                           m_byProtocolMinor, m_byCapabilities, m_uiVersion, m_uiBuild,
                           m_uiTitleChecksum);
}

void ProcessAuthentication::Add(Message& message) const {
  AddValues(message, m_byProtocolMajor, m_byProtocolMinor, m_byCapabilities, m_uiVersion, m_uiBuild,
            m_uiTitleChecksum, m_uiOptions);
}

void ProcessAuthentication::Extract(Message& message) {
  ExtractValues(message, m_byProtocolMajor, m_byProtocolMinor, m_byCapabilities, m_uiVersion,
                m_uiBuild, m_uiTitleChecksum, m_uiOptions);
}

}  // namespace Dideze
