// What was typed and chosen in a form that shares something, until it is sent: closing the form by mistake loses none of it.

import { rememberDrafts } from '../app/account-drafts.ts'
import type { Person } from './people-names.ts'

interface Unsent {
  note?: string
  /** How the user wants to be introduced. */
  senderName?: string
  /** Addresses that were typed and stand in the form. */
  added?: string[]
  /** Who gets a meeting's notes, once that was changed. */
  recipients?: Person[]
}

const drafts = rememberDrafts<Record<string, Unsent>>('ombrel.sharing')

/** `sourceKey` names what the form shares. */
export function keepUnsent(sourceKey: string, typed: Unsent): void {
  drafts.keep({ [sourceKey]: { ...unsentFor(sourceKey), ...typed } })
}

export function unsentFor(sourceKey: string): Unsent {
  return drafts.unsaved()[sourceKey] ?? {}
}

export function forgetUnsent(sourceKey: string): void {
  drafts.forget([sourceKey])
}
