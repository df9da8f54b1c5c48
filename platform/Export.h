#pragma once

/// Marks what leaves the shared library; everything else stays hidden.
#define VEXCORE_API __attribute__((visibility("default")))
