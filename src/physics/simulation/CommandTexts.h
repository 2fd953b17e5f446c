#pragma once

#include "base/Text.h"

/// What the user reads when the simulation refuses or obeys a command. Whoever knows the answer beforehand gives the same.
namespace Torvane::Physics::CommandTexts {

inline constexpr Text EngineBroken = "该虚拟发动机已严重损坏；请先点击“维修 / 重建引擎”";
inline constexpr Text StopToRepair = "请先让发动机完全熄火，再进行检修 / 重建";
inline constexpr Text StopToRenewParts = "请先让发动机完全熄火，再重置部件寿命";
inline constexpr Text StopToService = "请先让发动机完全熄火，再补给或维护";
inline constexpr Text StopToSwitchInvincible = "请先熄火，再切换无敌强化";
inline constexpr Text InvincibleOn = "无敌强化已开启：发动机与变速箱已修复并获得永久保护";
inline constexpr Text InvincibleOff = "无敌强化已关闭：从完整健康状态恢复正常损坏模拟";
inline constexpr Text Reloading = "正在载入，请稍候";
inline constexpr Text StopToReverse = "车停稳了才能挂倒挡";

}  // namespace Torvane::Physics::CommandTexts
