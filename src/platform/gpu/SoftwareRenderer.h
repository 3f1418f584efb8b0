#pragma once

namespace platform::gpu {

/// Whether the processor paints the pixels, for want of a graphics card. It needs the context.
bool IsSoftwareRenderer();

}  // namespace platform::gpu
