#include "engine/ui/widgets/UIProxy.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/ui/EntryPath.h"

UIProxy::UIProxy() = default;

UIProxy::~UIProxy() = default;

DataNode UIProxy::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIProxy> kMessages{
      {"proxy_dir", &UIProxy::ProxyDir},
      {"set_proxy_dir", &UIProxy::OnSetProxyDir},
  };
  return kMessages.Dispatch<UIComponent>(*this, msg, warn);
}

/// {proxy set_proxy_dir file share} or {proxy set_proxy_dir scene}
int UIProxy::OnSetProxyDir(DataArray* msg) {
  if (msg->Size() > 3) {
    const FilePath file(msg->Str(2));
    SetProxyDir(file, msg->Bool(3));
  } else {
    SetProxyDir(msg->Obj<RndDir>(2));
  }
  return 1;
}

bool UIProxy::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<UIProxy> kProperties{{"environ", &UIProxy::mEnv}};
  return kProperties.Sync<UIComponent>(*this, value, path, index, op);
}

void UIProxy::SetTypeDef(DataArray* def) {
  UIComponent::SetTypeDef(def);
  DropScene();
  def = TypeDef();
  mSyncOnMove = def && def->FindOr("sync_on_move", false);
  if (!def) return;
  const DataArray* file = def->FindArray("file");
  if (file->Size() == 3 && !file->Bool(2)) return;
  SetProxyDir(EntryPath(file), def->FindOr("share", true));
  if (!IsLoading()) TakeScene();
}

void UIProxy::Copy(const Vtn::Object* from, CopyType type) {
  UIComponent::Copy(from, type);
  const auto* source = dynamic_cast<const UIProxy*>(from);
  if (source && type != kCopyMerge) mEnv = source->mEnv;
}

void UIProxy::PreLoad(BinStream& in) {
  in >> mLoadRev;
  UIComponent::PreLoad(in);
}

void UIProxy::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  if (mLoadRev == 1) in.Skip(1);
  if (mLoadRev >= 3) in >> mEnv;
  TakeScene();
}

void UIProxy::SetEnv(RndEnviron* env) { mEnv = env; }

void UIProxy::SetProxyDir(const FilePath& file, bool share) {
  DropScene();
  mShare.LoadFile(file, true, share);
  if (mShare.HasDir() && !IsLoading()) TakeScene();
}

void UIProxy::SetProxyDir(RndDir* scene) {
  mShare = scene && scene->HasDirPtrs() ? scene : nullptr;
  mScene = scene;
  UpdateDir();
}

void UIProxy::DropScene() {
  mShare.Reset();
  mScene = nullptr;
  mMainTrans = nullptr;
}

void UIProxy::TakeScene() {
  if (mScene) return;
  mScene = mShare.Get();
  UpdateDir();
}

void UIProxy::UpdateDir() {
  mMainTrans = nullptr;
  mPolled = false;
  mLastXfm.reset();
  UpdateSphere();
  if (!mScene) return;
  if (const DataArray* name = TypeDef() ? TypeDef()->FindArray("main_trans", false) : nullptr) {
    mMainTrans = mScene->Find<RndTransformable>(name->Str(1));
  }
  mScene->Enter();
}

void UIProxy::SyncDir() {
  static const Symbol kSyncDir("sync_dir");
  const Transform& xfm = WorldXfm();
  if (mSyncOnMove && std::exchange(mLastXfm, xfm) == xfm) return;
  if (mMainTrans) {
    mMainTrans->SetWorldXfm(xfm);
  } else if (mScene->TransParent()) {
    mScene->SetWorldXfm(xfm);
  } else {
    mScene->SetLocalXfm(xfm);
  }
  HandleType(Message(kSyncDir));
}

void UIProxy::Poll() {
  UIComponent::Poll();
  if (mShare.PendingLoader() && mShare.IsLoaded()) TakeScene();
  if (!mScene || !Showing()) return;
  SyncDir();
  if (mScene) mScene->Poll();
  mPolled = true;
}

void UIProxy::DrawShowing() {
  if (!mScene || !mPolled) return;
  RndEnviron* own = mScene->Env();
  mScene->SetEnv(mEnv);
  mScene->DrawShowing();
  mScene->SetEnv(own);
}

RndDrawable* UIProxy::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  if (mScene) SyncDir();
  return mScene && mScene->CollideShowing(segment, distance, plane) ? this : nullptr;
}

int UIProxy::CollidePlane(const Plane& plane) {
  if (mScene) SyncDir();
  return mScene ? mScene->CollidePlane(plane) : kBehindPlane;
}
