// The banner, the small card in the corner of the screen: it offers to record, reminds the user, and says when notes can be sent.

import type { StartResult } from './calendar.ts'

/** A card whose button starts a recording. */
export type OfferToRecord =
  | { kind: 'meeting'; app: string }
  | { kind: 'calendar'; title: string; participants: string[]; meetingUrl?: string; startsAt: number }
  /** The recording has ended by itself. The card stays while the user is away. */
  | { kind: 'ended'; meetingId: string; title: string; endedAt: number }

export type BannerPayload =
  | OfferToRecord
  /**
   * `at` is when this was said: the card may stay overnight, and "tomorrow" is another day then. A click opens the chat, unless the
   * card `leadsElsewhere`. The next card of the same scheduled `task` replaces it.
   */
  | {
      kind: 'reminder'
      title: string
      text: string
      at: number
      leadsElsewhere?: boolean
      task?: string
    }
  /** The recording will end by itself at this time, because nobody speaks. */
  | { kind: 'silence'; title: string; endsAt: number }
  | { kind: 'notes'; meetingId: string; title: string; count: number }

export interface BannerRequests {
  'banner:info': () => BannerPayload
  /** Opens the chat, or the place that the visible card leads to. */
  'banner:openChat': () => void
  'banner:openNotes': () => void
  'banner:start': () => StartResult
  'banner:dismiss': () => void
  /** The card's time is over. Returns false if the user was away: then the time begins again, now that they are back. */
  'banner:expire': () => boolean
}

export interface BannerEvents {
  'banner:payload': [payload: BannerPayload]
}
