#pragma once

#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/calls/RMCContext.h"
#include "middleware/objects/classes/DOClass.h"
#include "middleware/objects/classes/MethodIDGenerator.h"

namespace Dideze {

class RootDO;

/// The glue between the replicated class T and the object layer. T says what it replicates in one
/// function, and gets its factory, its dispatch and its typed stubs from here:
///
///     class Lamp : public ReplicatedClass<Lamp> {
///      public:
///       static void Declare(DOClass& lamp) {
///         lamp.Describe("Lamp", DOClass::kGlobal);
///         lamp.DeclareDataSet<&Lamp::m_dsLight>("Light");
///         lamp.DeclareMethod<&Lamp::Dim>("Dim");  // void Dim(float by, float* level)
///       }
///       bool CallDim(RMCContext* context, float by, float* level) {
///         return Call<&Lamp::Dim>(context, by, level);
///       }
///     };
///
/// `Base` is RootDO, or a class that only adds an interface to it.
template <class T, class Base = RootDO>
class ReplicatedClass : public Base {
 public:
  static inline uint32_t s_uiClassID = 0;

  /// For the class's declaration set.
  static void InitDOClass(uint32_t id) {
    s_uiClassID = id;
    auto description = std::make_unique<DOClass>(id, []() -> DuplicatedObject* { return new T; });
    if constexpr (requires { Base::Declare(*description); }) {
      Base::Declare(*description);
      description->AssignMethodIDs();
    }
    T::Declare(*description);
    description->AssignMethodIDs();
    DOClassesTable::GetDOClassesTable()->RegisterDOClass(std::move(description));
  }

  static T* Create(uint32_t timeoutMs = kInfiniteTimeout) {
    return static_cast<T*>(DuplicatedObject::Create(s_uiClassID, timeoutMs));
  }
  static T* Create(DOID id) { return static_cast<T*>(DuplicatedObject::Create(s_uiClassID, id)); }
  static T* CreateWellKnown(WKHandle& handle) {
    return static_cast<T*>(DuplicatedObject::CreateWellKnown(s_uiClassID, handle));
  }
  static DOHandle GetIDGenerator() { return DOClass::FindDOClass(s_uiClassID)->GetIDGenerator(); }

  /// Calls a remote method where the context's flags say. The parameters are the method's own,
  /// after a pointer for its return value if it has one. The results may be null; the others must
  /// stay valid for as long as the call is in progress.
  template <auto kMethod, class... Params>
  bool Call(RMCContext* context, const Params&... params) const {
    return context->Call(this->GetHandle(), sRemoteName<kMethod>, [&](Message& call) {
      return RemoteMethod<decltype(kMethod)>::Parameters::AddArguments(call, params...);
    });
  }
  template <auto kAction, class... Arguments>
  bool SendToMaster(const Arguments&... arguments) const {
    return SendAction<kAction>(false, arguments...);
  }
  template <auto kAction, class... Arguments>
  bool SendToDuplicas(const Arguments&... arguments) const {
    return SendAction<kAction>(true, arguments...);
  }

 protected:
  ReplicatedClass() { this->SetDOClassID(s_uiClassID); }

 private:
  template <auto kAction, class... Arguments>
  bool SendAction(bool toDuplicas, const Arguments&... arguments) const {
    const auto message = this->CreateStubMessage(MethodIDGenerator::GetID(sRemoteName<kAction>));
    RemoteAction<decltype(kAction)>::Parameters::AddArguments(*message, arguments...);
    return this->SendStubMessage(toDuplicas, *message);
  }
};

}  // namespace Dideze
