// Decides from the macOS permissions whether Ombrel can record, and which permission the onboarding asks for next.

import type { PermissionsStatus } from '../../src/shared/contract/permissions.ts'

/** The state of each permission in one word. Those for recording are missing if the helper program that reads them doesn't run. */
export type Permissions = Partial<Record<keyof PermissionsStatus, string>>

export interface PermissionSummary {
  perm: Permissions
  /** This macOS has a separate permission for system audio. Older ones only give access to it with the one for the screen. */
  hasAudioPermission: boolean
  allGranted: boolean
  /** Everything is granted that the onboarding insists on. */
  coreGranted: boolean
  /** A meeting can be recorded. */
  requiredGranted: boolean
  /** The next permission that the onboarding asks for; null when there is none left. */
  activeStep: 'mic' | 'audio' | 'screen' | 'ax' | null
}

export function summarizePermissions(perm: Permissions, screenSkipped = false): PermissionSummary {
  const hasAudioPermission = supportsAudioPermission(perm)
  const mic = perm.mic === 'granted'
  const screen = perm.screen === 'granted'
  const ax = perm.accessibility === 'granted'
  const audio = hearsCalls(perm)
  return {
    perm,
    hasAudioPermission,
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

  function nextStep(): PermissionSummary['activeStep'] {
    if (!mic) return 'mic'
    if (!audio) return hasAudioPermission ? 'audio' : 'screen'
    if (!ax) return 'ax'
    return hasAudioPermission && !screen && !screenSkipped ? 'screen' : null
  }
}

/** macOS asks the user only once for these permissions. After a refusal they can only be granted in its settings. */
export function isRefused(
  perm: Permissions,
  kind: 'mic' | 'audio' | 'inputMonitoring' | 'automation',
): boolean {
  return perm[kind] === 'denied' || perm[kind] === 'restricted'
}

export function supportsAudioPermission({ audio }: Permissions): boolean {
  return audio !== undefined && audio !== 'unsupported'
}

/**
 * Whether Ombrel can hear the other side of a call. macOS doesn't always tell whether this is allowed ("unknown"); then it counts as
 * allowed.
 */
export function hearsCalls(perm: Permissions): boolean {
  if (perm.screen === 'granted') return true
  return supportsAudioPermission(perm) && (perm.audio === 'granted' || perm.audio === 'unknown')
}
