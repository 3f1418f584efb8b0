#pragma once

#include <cstdint>
#include <memory>

#include "middleware/base/RootObject.h"

namespace Dideze {

class Plugin;

/// Base of the exchangeable algorithms: compression, encryption, checksums, discovery.
class PluginObject : public VirtualRootObject {
 public:
  explicit PluginObject(Plugin* plugin = nullptr) : mPlugin(plugin) {}

  /// Null for an object that was created directly.
  Plugin* GetPlugin() const { return mPlugin; }

 private:
  Plugin* mPlugin;
};

/// Describes a kind of PluginObject and creates them. It outlives what it creates.
class Plugin : public VirtualRootObject {
 public:
  /// The plug-in constructed last, while it lives.
  static inline Plugin* s_pInstance = nullptr;

  Plugin() { s_pInstance = this; }
  ~Plugin() override {
    if (s_pInstance == this) s_pInstance = nullptr;
  }

  virtual const char* GetGUID() const = 0;
  virtual const char* GetName() const = 0;
  virtual const char* GetAuthor() const = 0;
  virtual uint32_t GetVersion() const = 0;
  virtual bool IsCertified() const = 0;
  virtual uint32_t GetType() const = 0;

  virtual bool Activate() = 0;
  virtual void Release() = 0;
  virtual bool Initialize() { return true; }
  virtual void ThreadAttach() {}
  virtual void ThreadDetach() {}
  virtual void Destroy() {}

  virtual std::unique_ptr<PluginObject> CreatePluginObject() = 0;
};

}  // namespace Dideze
