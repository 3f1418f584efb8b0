#include "engine/system/script/DataReader.h"

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/system/data/DataMacro.h"
#include "engine/system/script/DataRun.h"

namespace {

using Kind = DataLexer::Kind;
using Token = DataLexer::Token;

/// Macros that use macros multiply, so a few lines could otherwise fill the memory.
constexpr int kMaxNodes = 2'000'000;
/// Stands for the opener of a file's top level.
constexpr char kNoOpener = '\0';

char CloserOf(char opener) { return opener == '(' ? ')' : opener == '{' ? '}' : ']'; }

DataType TypeOf(char opener) {
  return opener == '(' ? kDataArray : opener == '{' ? kDataCommand : kDataProperty;
}

}  // namespace

DataArrayPtr DataReader::Read(std::string_view text, Symbol file) {
  ReadSource(text, file);
  return mTrap.Failed() ? DataArrayPtr() : TakeArray(0, file, 1);
}

void DataReader::ReadSource(std::string_view text, Symbol file) {
  Source source{file, DataLexer(text), mSource};
  mSource = &source;
  ReadElements(kNoOpener, 0);
  if (!source.openConditions.empty()) FailAt(source.openConditions.back(), "No #endif");
  mSource = source.includer;
}

void DataReader::ReadElements(char opener, int openerLine) {
  while (!mTrap.Failed()) {
    const Token token = mSource->lexer.Next();
    if (token.kind == Kind::kEnd) {
      if (opener != kNoOpener) FailAt(openerLine, MakeString("This %c is never closed", opener));
      return;
    }
    if (token.kind != Kind::kClose) {
      if (HasRoomForNode()) ReadElement(token);
    } else if (opener == kNoOpener) {
      Fail(MakeString("This %s closes nothing", token.text));
    } else if (token.text[0] != CloserOf(opener)) {
      Fail(MakeString("This %s closes the %c of line %d", token.text, opener, openerLine));
    } else {
      return;
    }
  }
}

void DataReader::ReadElement(const Token& token) {
  switch (token.kind) {
    case Kind::kOpen:
      return ReadArray(token.text[0]);
    case Kind::kInt:
      return mNodes.push_back(token.intValue);
    case Kind::kFloat:
      return mNodes.push_back(token.floatValue);
    case Kind::kWord:
      return ReadWord(token.text);
    case Kind::kQuotedSymbol:
      return mNodes.push_back(Symbol(token.text));
    case Kind::kString:
      return mNodes.push_back(token.text);
    case Kind::kVariable:
      return mNodes.push_back(DataNode::Variable(token.text));
    case Kind::kDirective:
      return ReadDirective(token.text);
    default:
      return Fail(token.text);
  }
}

void DataReader::ReadArray(char opener) {
  const int line = mSource->lexer.Line();
  const size_t outerStart = std::exchange(mArrayStart, mNodes.size());
  ++mDepth;
  if (HasRoomForNode()) ReadElements(opener, line);
  --mDepth;
  const size_t start = std::exchange(mArrayStart, outerStart);
  mNodes.emplace_back(TakeArray(start, mSource->file, line), TypeOf(opener));
}

void DataReader::ReadWord(Symbol word) {
  if (const DataArray* macro = FindMacro(word)) {
    AppendCopies(macro);
  } else {
    mNodes.emplace_back(word);
  }
}

void DataReader::AppendCopies(const DataArray* array) {
  for (const DataNode& node : array->Nodes()) {
    if (!HasRoomForNode()) return;
    const DataArray* inner = node.LiteralArray();
    if (!inner) {
      mNodes.push_back(node);
      continue;
    }
    const size_t start = mNodes.size();
    ++mDepth;
    AppendCopies(inner);
    --mDepth;
    mNodes.emplace_back(TakeArray(start, inner->File(), inner->Line()), node.Type());
  }
}

DataArrayPtr DataReader::TakeArray(size_t first, Symbol file, int line) {
  DataArrayPtr array = DataArray::New(static_cast<int>(mNodes.size() - first));
  array->SetFileLine(file, line);
  for (int i = 0; i < array->Size(); ++i) array->Node(i) = std::move(mNodes[first + i]);
  mNodes.resize(first);
  return array;
}

bool DataReader::HasRoomForNode() {
  if (mDepth > kMaxDataNesting) Fail(MakeString("Nested more than %d deep", kMaxDataNesting));
  if (++mNodesMade > kMaxNodes && !mTrap.Failed()) Fail("Too much data");
  return !mTrap.Failed();
}

void DataReader::ReadDirective(std::string_view name) {
  if (name == "define") return Define();
  if (name == "undef") return SetMacro(ReadName(), nullptr);
  if (name == "ifdef") return BeginCondition(true);
  if (name == "ifndef") return BeginCondition(false);
  if (name == "else") return Else();
  if (name == "endif") return EndCondition();
  if (name == "include") return Include(true);
  if (name == "include_opt") return Include(false);
  if (name == "merge") return Merge();
  if (name == "autorun") return Autorun();
  Fail(MakeString("Unknown directive #%s", name));
}

void DataReader::Define() {
  const Symbol name = ReadName();
  if (const DataArrayPtr value = ReadOperand('(')) SetMacro(name, value);
}

void DataReader::BeginCondition(bool wantDefined) {
  mSource->openConditions.push_back(mSource->lexer.Line());
  const bool defined = FindMacro(ReadName()) != nullptr;
  if (defined != wantDefined && !SkipBranch()) EndCondition();
}

void DataReader::Else() {
  if (mSource->openConditions.empty()) return Fail("#else without #ifdef");
  if (SkipBranch()) return Fail("A second #else");
  EndCondition();
}

void DataReader::EndCondition() {
  if (mSource->openConditions.empty()) return Fail("#endif without #ifdef");
  mSource->openConditions.pop_back();
}

bool DataReader::SkipBranch() {
  for (int nested = 0; !mTrap.Failed();) {
    const Token token = mSource->lexer.Next();
    if (token.kind == Kind::kEnd) FailAt(mSource->openConditions.back(), "No #endif");
    if (token.kind == Kind::kError) Fail(token.text);
    if (token.kind != Kind::kDirective) continue;
    if (token.text == "ifdef" || token.text == "ifndef") ++nested;
    if (token.text == "else" && nested == 0) return true;
    if (token.text == "endif" && nested-- == 0) break;
  }
  return false;
}

void DataReader::Include(bool required) {
  const Symbol file = FileMakePath(FileGetPath(mSource->file.View()), ReadName().View());
  if (!RequireTrust()) return;
  if (IsBeingRead(file)) return Fail(MakeString("%s includes itself", file));

  const auto bytes = FileReadAll(file.View());
  if (!bytes) {
    if (required) Fail(MakeString("Cannot read %s", file));
    return;
  }
  mIncluded.emplace_back(file.View());
  ++mDepth;
  ReadSource({reinterpret_cast<const char*>(bytes->data()), bytes->size()}, file);
  --mDepth;
}

void DataReader::Merge() {
  const size_t outerStart = std::exchange(mArrayStart, mNodes.size());
  Include(true);
  const DataArrayPtr defaults = TakeArray(std::exchange(mArrayStart, outerStart), {}, 0);
  const DataArrayPtr merged = TakeArray(mArrayStart, {}, 0);
  DataMergeTags(merged, defaults);
  mNodes.insert(mNodes.end(), merged->Nodes().begin(), merged->Nodes().end());
}

void DataReader::Autorun() {
  const DataArrayPtr command = ReadOperand('{');
  if (command && RequireTrust()) command->Execute();
}

Symbol DataReader::ReadName() {
  const Token token = mSource->lexer.Next();
  if (token.kind == Kind::kWord || token.kind == Kind::kString) return token.text;
  Fail("The directive needs a name");
  return {};
}

DataArrayPtr DataReader::ReadOperand(char opener) {
  const Token token = mSource->lexer.Next();
  if (token.kind != Kind::kOpen || token.text[0] != opener) {
    Fail(MakeString("The directive needs %c...%c", opener, CloserOf(opener)));
    return {};
  }
  ReadArray(opener);
  const DataArrayPtr operand = mNodes.back().LiteralArray();
  mNodes.pop_back();
  return mTrap.Failed() ? DataArrayPtr() : operand;
}

bool DataReader::RequireTrust() {
  if (mOrigin != DataOrigin::kTrusted) Fail("Data from outside may not use this directive");
  return !mTrap.Failed();
}

bool DataReader::IsBeingRead(Symbol file) const {
  for (const Source* source = mSource; source; source = source->includer) {
    if (source->file == file) return true;
  }
  return false;
}

const DataArray* DataReader::FindMacro(Symbol name) const {
  const auto own = mOwnMacros.find(name);
  return own != mOwnMacros.end() ? own->second.Get() : DataGetMacro(name);
}

void DataReader::SetMacro(Symbol name, DataArray* value) {
  if (mOrigin == DataOrigin::kTrusted) {
    DataSetMacro(name, value);
  } else {
    mOwnMacros[name] = value;
  }
}

void DataReader::FailAt(int line, std::string_view what) {
  const DataArrayPtr place = DataArray::New();
  place->SetFileLine(mSource->file, line);
  ScriptError(place, "%s", what);
}
