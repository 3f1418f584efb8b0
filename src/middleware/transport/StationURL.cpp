#include "middleware/transport/StationURL.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "middleware/base/StringStream.h"

namespace Dideze {
namespace {

using URLType = StationURL::URLType;

constexpr std::string_view kSchemeEnd = ":/";
constexpr std::pair<URLType, std::string_view> kSchemes[] = {
    {URLType::RUDP, "rudp:/"}, {URLType::RUDPS, "rudps:/"}, {URLType::UDP, "udp:/"}};

bool IsSchemeCharacter(char c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-' ||
         c == '_';
}

/// The leading decimal number, held to the signed 32-bit range; 0 when there is none.
int32_t ToNumber(std::string_view text) {
  using Limits = std::numeric_limits<int32_t>;
  return std::clamp<long long>(std::strtoll(std::string(text).c_str(), nullptr, 10), Limits::min(),
                               Limits::max());
}

void AppendParam(std::string& list, std::string_view key, std::string_view value) {
  if (!list.empty()) list += ';';
  list.append(key).append("=").append(value);
}

}  // namespace

void StationURL::SetURL(std::string_view text) {
  mText = std::string(text);
  mFields.reset();
}

const std::string& StationURL::GetURL() const {
  if (!mText) mText = mFields->Format();
  return *mText;
}

qResult StationURL::GetScheme(std::string* scheme) const {
  if (!mText) return Result::kInitializationFailure;
  const size_t length = mText->find(kSchemeEnd);
  if (length == 0 || length == std::string::npos) return Result::kInvalidURL;
  if (!std::all_of(mText->begin(), mText->begin() + length, IsSchemeCharacter)) {
    return Result::kInvalidURL;
  }
  scheme->assign(*mText, 0, length);
  return Result::kSuccess;
}

std::string StationURL::GetAddress() const {
  const InetAddress& address = GetInetAddress();
  return address.GetAddress() != 0 ? address.GetAddressText() : std::string();
}

void StationURL::Set(std::string_view key, std::string_view value, bool inFragment) {
  Fields& fields = Edit();
  (inFragment ? fields.fragmentParams : fields.params)[std::string(key)] = value;
}

void StationURL::SetParamValue(std::string_view key, uint32_t value) {
  Fields& fields = Edit();
  fields.params.erase(std::string(key));
  fields.numericParams[std::string(key)] = value;
}

uint32_t StationURL::GetParamValue(std::string_view key, uint32_t defaultValue) const {
  Fields& fields = Read();
  if (const auto number = fields.numericParams.find(key); number != fields.numericParams.end()) {
    return number->second;
  }
  const auto text = fields.params.find(key);
  if (text == fields.params.end()) return defaultValue;

  const uint32_t value = ToNumber(text->second);
  fields.numericParams.emplace(key, value);
  fields.params.erase(text);
  if (fields.valid) mText.reset();
  return value;
}

StationURL::Fields& StationURL::Read() const {
  if (!mFields) {
    mFields = Fields{.urlType = URLType::None};
    mFields->valid = mFields->Parse(*mText);
  }
  return *mFields;
}

StationURL::Fields& StationURL::Edit() {
  Fields& fields = Read();
  fields.valid = true;
  mText.reset();
  return fields;
}

bool StationURL::Fields::Parse(std::string_view text) {
  const auto scheme = std::ranges::find_if(
      kSchemes, [text](const auto& known) { return text.starts_with(known.second); });
  if (scheme == std::end(kSchemes)) return false;
  urlType = scheme->first;
  text.remove_prefix(scheme->second.size());

  const size_t hash = text.find('#');
  if (hash == text.npos) return ParseParams(text, false);
  return hash == text.rfind('#') && ParseParams(text.substr(0, hash), false) &&
         ParseParams(text.substr(hash + 1), true);
}

bool StationURL::Fields::ParseParams(std::string_view text, bool inFragment) {
  while (!text.empty()) {
    const std::string_view param = text.substr(0, text.find(';'));
    if (!ParseParam(param, inFragment)) return false;
    text.remove_prefix(std::min(param.size() + 1, text.size()));
  }
  return true;
}

bool StationURL::Fields::ParseParam(std::string_view text, bool inFragment) {
  const size_t equals = text.find('=');
  if (equals == 0 || equals == text.npos || equals != text.rfind('=')) return false;
  const std::string key(text.substr(0, equals));
  const std::string_view value = text.substr(equals + 1);
  if (value.empty()) return false;

  if (inFragment) {
    fragmentParams[key] = value;
  } else if (key == "address") {
    return address.SetNumericAddress(value);
  } else if (key == "port") {
    address.SetPortNumber(ToNumber(value));
  } else {
    params[key] = value;
  }
  return true;
}

std::string StationURL::Fields::Format() const {
  std::string list;
  if (address.GetAddress() != 0) AppendParam(list, "address", address.GetAddressText());
  if (const uint16_t port = address.GetPortNumber()) {
    AppendParam(list, "port", std::to_string(port));
  }
  for (const auto& [key, value] : params) AppendParam(list, key, value);
  for (const auto& [key, value] : numericParams) {
    AppendParam(list, key, std::to_string(static_cast<int32_t>(value)));
  }

  std::string fragment;
  for (const auto& [key, value] : fragmentParams) AppendParam(fragment, key, value);
  if (!fragment.empty()) list.append("#").append(fragment);

  for (const auto& [type, scheme] : kSchemes) {
    if (type == urlType) return std::string(scheme) + list;
  }
  return list;
}

StringStream& operator<<(StringStream& stream, const StationURL& url) {
  return stream << url.GetURL();
}

}  // namespace Dideze
