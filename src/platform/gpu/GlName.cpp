#include "platform/gpu/GlName.h"

#include <epoxy/gl.h>

#include <atomic>
#include <mutex>
#include <utility>
#include <vector>

namespace platform::gpu {
namespace {

using Kind = GlName::Kind;

struct Retired {
  Kind kind;
  GLuint name;
};

constinit std::mutex sRetiredMutex;
constinit std::vector<Retired> sRetired;
constinit std::atomic<uint32_t> sContextSerial = 0;

GLuint Create(Kind kind) {
  GLuint name = 0;
  switch (kind) {
    case Kind::kBuffer:
      glGenBuffers(1, &name);
      break;
    case Kind::kFramebuffer:
      glGenFramebuffers(1, &name);
      break;
    case Kind::kProgram:
      name = glCreateProgram();
      break;
    case Kind::kRenderbuffer:
      glGenRenderbuffers(1, &name);
      break;
    case Kind::kSampler:
      glGenSamplers(1, &name);
      break;
    case Kind::kTexture:
      glGenTextures(1, &name);
      break;
    case Kind::kVertexArray:
      glGenVertexArrays(1, &name);
      break;
  }
  return name;
}

void Delete(Kind kind, GLuint name) {
  switch (kind) {
    case Kind::kBuffer:
      return glDeleteBuffers(1, &name);
    case Kind::kFramebuffer:
      return glDeleteFramebuffers(1, &name);
    case Kind::kProgram:
      return glDeleteProgram(name);
    case Kind::kRenderbuffer:
      return glDeleteRenderbuffers(1, &name);
    case Kind::kSampler:
      return glDeleteSamplers(1, &name);
    case Kind::kTexture:
      return glDeleteTextures(1, &name);
    case Kind::kVertexArray:
      return glDeleteVertexArrays(1, &name);
  }
}

}  // namespace

GlName::GlName(Kind kind) : mName(Create(kind)), mKind(kind), mContext(sContextSerial) {}

GlName::~GlName() {
  if (mName == 0 || mContext != sContextSerial) return;
  const std::scoped_lock lock(sRetiredMutex);
  sRetired.push_back({mKind, mName});
}

void GlName::Swap(GlName& other) noexcept {
  std::swap(mName, other.mName);
  std::swap(mKind, other.mKind);
  std::swap(mContext, other.mContext);
}

void GlName::DeleteRetired() {
  const std::scoped_lock lock(sRetiredMutex);
  for (const auto& [kind, name] : sRetired) Delete(kind, name);
  sRetired.clear();
}

void GlName::ForgetContext() {
  const std::scoped_lock lock(sRetiredMutex);
  ++sContextSerial;
  sRetired.clear();
}

}  // namespace platform::gpu
