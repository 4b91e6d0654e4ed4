// The moments of a recording that others follow. They stand at their place in the order of a start, a poll and a stop.

import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import type { ActiveSession } from '../../shared/contract/recording.ts'
import { createHook } from '../foundation/hook.ts'

/** A session was started here; the text on the screen may be read from now on. */
export const sessionStarted = createHook<[id: string]>()

/** Time to look up the calendar event that a started meeting belongs to. */
export const inviteWanted = createHook<[id: string, title: string]>()

/** Every poll tells whom to listen to: the running session with its folder, or null when there is none. */
export const sessionFollowed = createHook<[session: (ActiveSession & { folder: string }) | null]>()

/** The running transcript was read; listeners put the names of the speakers into the segments. */
export const segmentsRead = createHook<[segments: TranscriptSegment[]]>()

/** The far side of the call has finished a sentence. */
export const remoteSpeech = createHook()

/** Documents were attached to a meeting; those with text can be searched while it runs. */
export const documentsAttached = createHook<[id: string, documents: { name: string; text: string }[]]>()

/** A recording was stopped from here. */
export const sessionStopped = createHook<[id: string]>()
