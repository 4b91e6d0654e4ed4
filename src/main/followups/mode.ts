import { readSetting } from '../foundation/settings.ts'

const MODES = ['off', 'shadow', 'live'] as const

/**
 * How far Ombrel keeps track of open loops: "off" does nothing, "shadow" finds loops and plans reminders but shows
 * none, "live" reminds the user.
 */
export type FollowUpMode = (typeof MODES)[number]

/** Returns the mode from the settings. Developers can set another one with an environment variable. */
export function followUpMode(): FollowUpMode {
  const forced = process.env.OMBREL_FOLLOWUPS?.trim().toLowerCase()
  const { enabled, followUps } = readSetting('heartbeat')
  return MODES.find((mode) => mode === forced) ?? (enabled ? followUps : 'off')
}

/** A developer wants to see follow-ups at once, at any time of the day. */
export const isForced = () => process.env.OMBREL_FOLLOWUPS_NOW === '1'

/** Returns whether Ombrel looks for open loops in the user's mail. It does that only if the user has set it. */
export function readsMail(): boolean {
  if (followUpMode() === 'off') return false
  const forced = process.env.OMBREL_FOLLOWUPS_MAIL?.trim()
  if (forced === '0' || forced === '1') return forced === '1'
  const { enabled, followUpsMail } = readSetting('heartbeat')
  return enabled && followUpsMail && readSetting('assistant').agentTeam !== false
}
