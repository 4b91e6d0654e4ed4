import { getFollowUpsSetting } from '../foundation/settings.ts'
import type { FollowUpMode } from './loop.ts'

const MODES: FollowUpMode[] = ['off', 'shadow', 'live']

/** As the settings say, unless the environment of a developer says otherwise. */
export function followUpMode(): FollowUpMode {
  const forced = process.env.OMBREL_FOLLOWUPS?.trim().toLowerCase()
  return MODES.find((mode) => mode === forced) ?? getFollowUpsSetting()
}
