#pragma once

#include "middleware/base/Containers.h"
#include "middleware/base/RootObject.h"

namespace Dideze {

class CallContext;
class SocketDriver;
class StationURL;

/// The host's say in how stations are addressed. This class is the standard behaviour; a host that
/// registers its own adapter keeps it alive for as long as the network.
class TransportAdapter : public VirtualRootObject {
 public:
  /// A driver replaces the process's when the adapter is registered.
  explicit TransportAdapter(SocketDriver* driver = nullptr) : mSocketDriver(driver) {}

  SocketDriver* GetSocketDriver() const { return mSocketDriver; }

  /// Appends a URL without a port for each interface, the loopback only when there is no other.
  virtual bool GetLocalURLs(qList<StationURL>* urls);
  /// Starts a call that resolves `url` in place.
  virtual void ResolveAddress(CallContext* context, StationURL* url);
  virtual void ReleaseAddress(const StationURL& /*url*/) {}
  /// Leaves the URLs of a peer that are worth trying, the most promising first.
  virtual void SortAndFilterTargetURLs(const qList<StationURL>& local, qList<StationURL>* target);
  virtual bool IsExportableURL(const StationURL& /*url*/) { return true; }
  virtual void Load() {}
  virtual void Unload() {}

 private:
  SocketDriver* mSocketDriver;
};

}  // namespace Dideze
