#include "engine/ui/UIPanel.h"

#include "engine/obj/DirLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/EntryPath.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIComponent.h"

UIPanel::UIPanel() = default;

UIPanel::~UIPanel() {
  if (mLoadHolds > 0) UIPanel::Unload();
  DropScene();
}

DataNode UIPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIPanel> kMessages{
      {"is_loaded", &UIPanel::IsLoaded},
      {"is_up", &UIPanel::IsUp},
      {"set_paused", &UIPanel::SetPaused},
      {"paused", &UIPanel::mPaused},
      {"load", &UIPanel::OnLoad},
      {"unload", &UIPanel::CheckUnload},
      {"set_focus", &UIPanel::SetFocusComponent},
      {"enter", &UIPanel::Enter},
      {"exit", &UIPanel::Exit},
      {"loaded_dir", &UIPanel::LoadedDir},
      {"set_showing", &UIPanel::SetShowing},
      {"showing", &UIPanel::mShowing},
      {"set_loaded_dir", [](UIPanel& self, PanelDir* dir) { self.SetLoadedDir(dir, false); }},
      {"set_loaded_dir_shared", [](UIPanel& self, PanelDir* dir) { self.SetLoadedDir(dir, true); }},
      {"unset_loaded_dir", &UIPanel::UnsetLoadedDir},
  };
  DataNode result = kMessages.Dispatch<Vtn::Object>(*this, msg, false);
  if (result.IsUnhandled() && mDir) result = mDir->Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

void UIPanel::OnLoad(std::optional<bool> atOnce) {
  CheckLoad();
  if (!atOnce.value_or(false) || !mLoader) return;
  TheLoadMgr->PollUntilLoaded(mLoader.get());
  IsLoaded();
}

void UIPanel::SetTypeDef(DataArray* def) {
  Vtn::Object::SetTypeDef(def);
  if (!def) return;
  def->FindData("focus", mFocusName, false);
  def->FindData("force_exit", mForceExit, false);
}

ObjectDir* UIPanel::DataDir() { return mDir ? mDir->DataDir() : Vtn::Object::DataDir(); }

void UIPanel::CheckLoad() {
  if (mLoadHolds++ == 0) Load();
}

void UIPanel::CheckUnload() {
  if (mLoadHolds > 0 && mState == kDown) HandleType(Message("exit_complete"));
  if (mLoadHolds > 0 && --mLoadHolds == 0) Unload();
}

bool UIPanel::CheckIsLoaded() {
  if (mState != kUnloaded) return true;
  if (!IsLoaded()) return false;
  FinishLoad();
  return true;
}

void UIPanel::Load() {
  HandleType(Message("load"));
  if (!TypeDef()) return;
  TypeDef()->FindData("allow_home_menu", mHomeMenuAllowed, false);
  if (const DataArray* file = TypeDef()->FindArray("file", false)) StartLoader(file);
}

/// (file path [LoaderPos])
void UIPanel::StartLoader(const DataArray* file) {
  const DataThisScope self(this);
  const FilePath path = EntryPath(file);
  if (path.Empty()) return;
  const LoaderPos pos = file->Size() > 2 ? LoaderPos{file->Int(2)} : kLoadBack;
  mLoader = std::make_unique<DirLoader>(path, pos);
  mDirShared = false;
}

bool UIPanel::IsLoaded() {
  if (mLoader && !mLoader->IsLoaded()) return false;
  if (mLoader) TakeScene();
  const DataNode answer = HandleType(Message("is_loaded"));
  return answer.IsUnhandled() || answer.Bool();
}

void UIPanel::TakeScene() {
  const std::unique_ptr<DirLoader> loader = std::move(mLoader);
  std::unique_ptr<ObjectDir> dir = loader->GetDir();
  if (dynamic_cast<PanelDir*>(dir.get())) {
    mDir = static_cast<PanelDir*>(dir.release());
  } else if (dir) {
    Warn("%s: %s is not a panel's scene", PathName(this), loader->Path().Str());
  }
}

void UIPanel::FinishLoad() {
  const bool held = mLoadHolds > 0;
  HandleType(Message("finish_load"));
  // The handler may have gone to another screen, which has unloaded the panel again.
  if (!held || mLoadHolds > 0) mState = kDown;
}

void UIPanel::Unload() {
  HandleType(Message("unload"));
  DropScene();
  mState = kUnloaded;
}

void UIPanel::DropScene() {
  mLoader.reset();
  PanelDir* scene = mDir;
  UnsetLoadedDir();
  delete scene;
}

void UIPanel::SetLoadedDir(PanelDir* dir, bool shared) {
  mDir = dir;
  mDirShared = shared;
}

void UIPanel::Enter() {
  if (mDir && !mFocusName.empty()) mDir->SetFocusComponent(mDir->FindComponent(mFocusName));
  mState = kUp;
  if (PanelDir* scene = OwnDir()) scene->Enter();
  HandleType(Message("enter"));
}

bool UIPanel::Entering() { return OwnDir() && mDir->Entering(); }

void UIPanel::Exit() {
  const bool resetFocus = TypeDef() && TypeDef()->FindOr("reset_focus", false);
  if (const UIComponent* focus = FocusComponent(); focus && !resetFocus) mFocusName = focus->Name();
  mState = kDown;
  HandleType(Message("exit"));
  if (PanelDir* scene = OwnDir()) scene->Exit();
}

bool UIPanel::Exiting() { return OwnDir() && mDir->Exiting(); }

void UIPanel::Poll() {
  static const Symbol kPoll("poll");
  HandleType(Message(kPoll));
  if (PanelDir* scene = OwnDir()) scene->Poll();
}

void UIPanel::Draw() {
  if (PanelDir* scene = OwnDir()) scene->DrawShowing();
}

UIComponent* UIPanel::FocusComponent() const { return mDir ? mDir->FocusComponent() : nullptr; }

void UIPanel::SetFocusComponent(UIComponent* component) {
  if (mDir) mDir->SetFocusComponent(component);
}
