// A recording that was asked for but doesn't run yet. The live window shows it from the user's click on "record" until
// the local service lists the recording, or says why it could not start.

import type { PendingStart } from '../../shared/contract/recording.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { hidePopover } from '../windows/popover.ts'
import { broadcast } from './broadcast.ts'

const PENDING_MS = 90_000
const FAILED_MS = 600_000

let pending: (PendingStart & { at: number }) | null = null

export function pendingStart(): PendingStart | null {
  if (!pending) return null
  const { at, title, note, error } = pending
  // A start with a note has no time limit, since setting up the recorder takes minutes: the live window closes itself
  // when there is neither a recording nor a start to show.
  if (!note && Date.now() - at > (error ? FAILED_MS : PENDING_MS)) return null
  return { title, ...(note && { note }), ...(error && { error }) }
}

export function showPendingStart(title: string): void {
  pending = { title, at: Date.now() }
  show()
  hidePopover()
  showLiveWindow()
}

/** Shows what the start is waiting for; without a note, that line goes away. */
export function tellWhyStartWaits(note?: string): void {
  if (!pending || pending.error) return
  pending = { title: pending.title, at: Date.now(), note }
  show()
}

/** Shows why a recording could not start when the live window has not been opened for it yet. */
export function showFailedStart(title: string, error: string): void {
  showPendingStart(title)
  failPendingStart(error)
}

/** Shows why the start failed, unless a poll has found the recording running after all: the start is forgotten then. */
export function failPendingStart(error: string): void {
  if (!pending) return
  pending = { title: pending.title, at: Date.now(), error }
  show()
  showLiveWindow(null, { focus: false })
}

export function forgetPendingStart(): void {
  pending = null
}

export function dismissFailedStart(): void {
  if (pending?.error) forgetPendingStart()
}

function show(): void {
  const starting = pendingStart()
  if (starting) broadcast({ state: { recording: false, starting }, segments: [] })
}
