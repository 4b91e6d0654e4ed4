// What the macOS permissions add up to: whether Ombrel can record, and what to ask for next.

import type { PermissionsStatus } from '../../src/shared/contract/system.ts'

/** One word for each permission; without the assist helper those of the recording never come. */
export type Permissions = Partial<Record<keyof PermissionsStatus, string>>

export interface PermSummary {
  perm: Permissions
  /** System audio has a permission of its own. Before macOS had one, calls were heard through screen recording. */
  tapMode: boolean
  allGranted: boolean
  coreGranted: boolean
  /** Enough to record a meeting. */
  requiredGranted: boolean
  /** The first permission that is still to be given; null when none is. */
  activeStep: 'mic' | 'audio' | 'screen' | 'ax' | null
}

export function summarizePerm(perm: Permissions, screenSkipped = false): PermSummary {
  const tapMode = hasTapMode(perm)
  const mic = perm.mic === 'granted'
  const screen = perm.screen === 'granted'
  const ax = perm.accessibility === 'granted'
  const audio = hearsCalls(perm)
  return {
    perm,
    tapMode,
    allGranted:
      mic &&
      audio &&
      screen &&
      ax &&
      perm.inputMonitoring === 'granted' &&
      (perm.automation === 'granted' || perm.automation === 'not_running'),
    coreGranted: mic && audio && ax,
    requiredGranted: mic && audio,
    activeStep: nextStep(),
  }

  function nextStep(): PermSummary['activeStep'] {
    if (!mic) return 'mic'
    if (!audio) return tapMode ? 'audio' : 'screen'
    if (!ax) return 'ax'
    return tapMode && !screen && !screenSkipped ? 'screen' : null
  }
}

/** macOS asks only once for these: after a refusal they are given in its settings. */
export function isRefused(
  perm: Permissions,
  kind: 'mic' | 'audio' | 'inputMonitoring' | 'automation',
): boolean {
  return perm[kind] === 'denied' || perm[kind] === 'restricted'
}

export function hasTapMode({ audio }: Permissions): boolean {
  return audio !== undefined && audio !== 'unsupported'
}

/** Whether the other side of a call is heard. macOS doesn't always tell; then the grant counts until a call is silent. */
export function hearsCalls(perm: Permissions): boolean {
  if (perm.screen === 'granted') return true
  return hasTapMode(perm) && (perm.audio === 'granted' || perm.audio === 'unknown')
}
