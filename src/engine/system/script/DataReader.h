#pragma once

#include <unordered_map>
#include <vector>

#include "engine/system/data/DataFile.h"
#include "engine/system/script/DataLexer.h"

/// Builds arrays from script text and carries out its directives. Lives for one reading.
class DataReader {
 public:
  explicit DataReader(DataOrigin origin) : mOrigin(origin) {}

  /// Null when the text does not read.
  DataArrayPtr Read(std::string_view text, Symbol file);
  /// What went wrong, with its file and line.
  const String& Error() const { return mTrap.Error(); }
  const std::vector<String>& Included() const { return mIncluded; }

 private:
  /// A text being read: the first one, or a file that it includes.
  struct Source {
    Symbol file;
    DataLexer lexer;
    Source* includer = nullptr;
    /// The line of each #ifdef that has not met its #endif.
    std::vector<int> openConditions;
  };

  // Each of these appends to mNodes.
  void ReadSource(std::string_view text, Symbol file);
  void ReadElements(char opener, int openerLine);
  void ReadElement(const DataLexer::Token& token);
  void ReadArray(char opener);
  void ReadWord(Symbol word);
  void AppendCopies(const DataArray* array);
  /// Moves the nodes from `first` on into a new array.
  DataArrayPtr TakeArray(size_t first, Symbol file, int line);
  bool HasRoomForNode();

  void ReadDirective(std::string_view name);
  void Define();
  void BeginCondition(bool wantDefined);
  void Else();
  void EndCondition();
  /// Returns whether the branch ended in #else and not in #endif.
  bool SkipBranch();
  void Include(bool required);
  void Merge();
  void Autorun();

  /// The symbol or text that a directive takes.
  Symbol ReadName();
  /// The array or command that a directive takes; null after an error.
  DataArrayPtr ReadOperand(char opener);
  bool RequireTrust();
  bool IsBeingRead(Symbol file) const;

  const DataArray* FindMacro(Symbol name) const;
  void SetMacro(Symbol name, DataArray* value);

  void Fail(std::string_view what) { FailAt(mSource->lexer.Line(), what); }
  void FailAt(int line, std::string_view what);

  DataOrigin mOrigin;
  DataErrorTrap mTrap;
  Source* mSource = nullptr;
  /// The elements of all the arrays that are still open, outermost first.
  std::vector<DataNode> mNodes;
  size_t mArrayStart = 0;  ///< Where the innermost one's begin.
  int mDepth = 0;
  int mNodesMade = 0;
  std::vector<String> mIncluded;
  /// What text from outside has defined or, where null, undefined.
  std::unordered_map<Symbol, DataArrayPtr> mOwnMacros;
};
