#pragma once

#include "middleware/base/Time.h"

namespace Dideze {

class DOOperation;

/// A group of an object's fields that is replicated as a whole. It is a copyable member of its
/// object, and states its wire form as Codec describes.
class DataSet {
 public:
  virtual ~DataSet() = default;

  /// Lets a duplica's copy catch up with the time.
  virtual bool Refresh(Time /*time*/) { return false; }
  /// Called around the operations on the object that concern this dataset.
  virtual void OperationBegin(DOOperation* /*operation*/) {}
  virtual void OperationEnd(DOOperation* /*operation*/) {}
};

}  // namespace Dideze
