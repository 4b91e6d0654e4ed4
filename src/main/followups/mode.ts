import { getFollowUpsSetting } from '../foundation/settings.ts'

const MODES = ['off', 'shadow', 'live'] as const

/** Off does nothing, shadow finds and plans but says nothing to the user, live speaks. */
export type FollowUpMode = (typeof MODES)[number]

/** As the settings say, unless the environment of a developer says otherwise. */
export function followUpMode(): FollowUpMode {
  const forced = process.env.OMBREL_FOLLOWUPS?.trim().toLowerCase()
  return MODES.find((mode) => mode === forced) ?? getFollowUpsSetting()
}
