import { getFollowUpsMailSetting, getFollowUpsSetting } from '../foundation/settings.ts'

const MODES = ['off', 'shadow', 'live'] as const

/**
 * How far Ombrel keeps track of open loops: "off" does nothing, "shadow" finds loops and plans reminders but shows
 * none, "live" reminds the user.
 */
export type FollowUpMode = (typeof MODES)[number]

/** Returns the mode from the settings. Developers can set another one with an environment variable. */
export function followUpMode(): FollowUpMode {
  const forced = process.env.OMBREL_FOLLOWUPS?.trim().toLowerCase()
  return MODES.find((mode) => mode === forced) ?? getFollowUpsSetting()
}

/** Returns whether Ombrel looks for open loops in the user's mail. */
export function readsMail(): boolean {
  return followUpMode() !== 'off' && getFollowUpsMailSetting()
}
