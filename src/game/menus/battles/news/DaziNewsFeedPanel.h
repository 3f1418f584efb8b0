#pragma once

#include "engine/ui/list/ListProvider.h"
#include "game/menus/battles/news/DaziNewsItem.h"
#include "game/menus/panels/TexLoadPanel.h"
#include "game/online/records/DaziLists.h"

/// The rows of the news, with the covers that their panel has loaded. That panel owns it.
class DaziNewsProvider : public ListProviderObject {
 public:
  DaziNewsProvider(std::vector<DaziNewsItem> items, const TexLoadPanel& panel);
  ~DaziNewsProvider() override;

  int NumData() const override { return static_cast<int>(mItems.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

 private:
  std::vector<DaziNewsItem> mItems;
  const TexLoadPanel& mPanel;
  ObjPtr<RndMat> mDefaultMat{this};
  ObjPtr<RndMat> mTrimMat{this};
};

/// What has happened in the battles of the tour's band since its players last looked, in
/// "news.lst". It asks the online service as it loads, and has loaded once the answer and its
/// covers are there.
class DaziNewsFeedPanel : public TexLoadPanel {
 public:
  OBJ_CLASS_NAME("DaziNewsFeedPanel")

  ~DaziNewsFeedPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  using TexLoadPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void Enter() override;
  void Exit() override;
  void Unload() override;

  /// The tour has been given a band.
  void NewDuvi();

 private:
  void RequestNews();
  bool OnOpComplete(bool success);
  void CancelRequest();
  void ForgetNews();

  VtGuid mBand;
  bool mRequesting = false;
  int64_t mRequestMs = 0;
  bool mHasFailed = false;  ///< The last request has had no answer.
  DaziNewsList mNews;
  std::vector<DaziNewsItem> mItems;
  bool mHasNews = false;  ///< There are items that have not been shown.
  std::unique_ptr<DaziNewsProvider> mProvider;
};
