#pragma once

// The state of something that loads or saves in the background.
enum class LoadingState { Idle = 0, Empty = 1, Loading = 2, LoadFailed = 3, LoadSuccessful = 4 };
