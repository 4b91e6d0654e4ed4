// Remembers what the user has typed and chosen in a sharing form until it is sent, so closing the form by mistake loses nothing.

import { rememberDrafts } from '../app/account-drafts.ts'
import type { Person } from './people-names.ts'

interface Unsent {
  note?: string
  /** How the user wants to be introduced. */
  senderName?: string
  /** Addresses that the user has added to the form. */
  added?: string[]
  /** The people who get a meeting's notes, if the user has changed the list. */
  recipients?: Person[]
}

const drafts = rememberDrafts<Record<string, Unsent>>('ombrel.sharing')

/** `sourceKey` identifies the page or meeting that the form shares. */
export function keepUnsent(sourceKey: string, typed: Unsent): void {
  drafts.keep({ [sourceKey]: { ...unsentFor(sourceKey), ...typed } })
}

export function unsentFor(sourceKey: string): Unsent {
  return drafts.unsaved()[sourceKey] ?? {}
}

export function forgetUnsent(sourceKey: string): void {
  drafts.forget([sourceKey])
}
