#pragma once

#include <map>
#include <vector>

#include "engine/os/stream/MemStream.h"
#include "mkdisc/scene/FieldValues.h"

namespace mkdisc {

/// Turns the values of one object into the bytes of its record. Made for one use.
class RecordWriter {
 public:
  struct Setting {
    LayoutSet& layouts;
    /// By the key of their field.
    const std::map<Symbol, FieldHook>& hooks;
    /// Receives the files that the hooks read.
    std::vector<String>& inputs;
    /// The scene's folder on the disc.
    String folder;
    bool isRoot = false;
    /// Gives lists and optional fields that would be empty one element of defaults.
    bool fillEmpty = false;
  };

  explicit RecordWriter(const Setting& setting) : mSetting(setting) {}

  /// `entries` are all of the form (field value ...).
  std::vector<uint8_t> Write(const Layout& layout, const Values& entries);

 private:
  /// For each field written so far: its number, or the length of its text or list.
  using Written = std::map<Symbol, int>;

  void WriteRecord(FieldValues& record);
  void RunHooks(FieldValues& record);
  void WriteMembers(const std::vector<Member>& members, const FieldValues& record,
                    Written& written);
  bool Holds(const Condition& condition, const Layout& layout, const Written& written) const;

  // Each returns what conditions see of the value.
  int WriteField(const Field& field, const FieldValues& record);
  int WriteValue(const FieldType& type, const Values& values);
  int WriteInteger(int value, int bytes, const DataArray* where);
  int WriteEnum(Symbol enumeration, const Values& values);
  int WriteText(const FieldType& type, const Values& values);
  int WriteNested(Symbol name, std::initializer_list<Values> layers);
  int WriteElements(const FieldType& type, const Values& values);
  int WriteOptional(const FieldType& type, const Values& values);
  int WriteBytes(std::span<const uint8_t> bytes);

  // The binary form of script data, with objects that exist only by name.
  void WriteNodes(std::span<const DataNode> nodes);
  void WriteNode(const DataNode& node);

  bool ShouldFill(const Values& values) const;

  Setting mSetting;
  MemStream mOut;
  int mDepth = 0;
};

}  // namespace mkdisc
