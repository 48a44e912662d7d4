#pragma once

// Names of the visual state groups and states that controls share.
namespace CommonVisualStates {

inline constexpr char GROUP_ActivationStates[] = "ActivationStates";
inline constexpr char STATE_Activated[] = "Activated";
inline constexpr char STATE_Deactivated[] = "Deactivated";

// The states are named after the members of LoadingState.
inline constexpr char GROUP_LoadingStates[] = "LoadingStates";
inline constexpr char STATE_Idle[] = "Idle";
inline constexpr char STATE_Empty[] = "Empty";
inline constexpr char STATE_Loading[] = "Loading";
inline constexpr char STATE_LoadFailed[] = "LoadFailed";
inline constexpr char STATE_LoadSuccessful[] = "LoadSuccessful";

inline constexpr char GROUP_PointerStates[] = "PointerStates";
inline constexpr char STATE_PointerOver[] = "PointerOver";
inline constexpr char STATE_PointerAway[] = "PointerAway";
inline constexpr char STATE_PointerDown[] = "PointerDown";

} // namespace CommonVisualStates
