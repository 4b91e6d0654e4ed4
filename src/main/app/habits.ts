// What the user's habits are learned from.

import type { MeetingType } from '../../shared/contract/recording.ts'
import { createHook } from '../foundation/hook.ts'

/** The user has set up and started a meeting; meetings of the same series may begin with the same choices. */
export const meetingSetUp =
  createHook<[setup: { title?: string; meetingType?: MeetingType; language?: string }]>()

/** The user did something at this hour. */
export const userActed = createHook()
