#pragma once

#include <list>

namespace Dideze {

template <class T>
using qList = std::list<T>;

}  // namespace Dideze
