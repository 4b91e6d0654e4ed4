// What the live window shows between the click and the first sign of the session, or of a start that failed.

import type { StartShell } from '../../shared/contract/recording.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { hidePopover } from '../windows/popover.ts'
import { broadcast } from './broadcast.ts'

const START_SHELL_MS = 90_000
const FAILED_SHELL_MS = 600_000

let shell: (StartShell & { at: number }) | null = null

export function startingShell(): StartShell | null {
  if (!shell) return null
  const { at, title, note, error } = shell
  // Setting up the recorder takes minutes, and the window closes itself when there is nothing to show.
  if (!note && Date.now() - at > (error ? FAILED_SHELL_MS : START_SHELL_MS)) return null
  return { title, ...(note && { note }), ...(error && { error }) }
}

export function openStartShell(title: string): void {
  shell = { title, at: Date.now() }
  show()
  hidePopover()
  showLiveWindow()
}

/** Says what the start waits for; nothing takes the line away. */
export function sayInStartShell(note?: string): void {
  if (!shell || shell.error) return
  shell = { title: shell.title, at: Date.now(), note }
  show()
}

/** For a start that failed before there was anything to show. */
export function showFailedStart(title: string, error: string): void {
  openStartShell(title)
  failStartShell(error)
}

/** A poll may have found the session meanwhile; then there is no failure to show. */
export function failStartShell(error: string): void {
  if (!shell) return
  shell = { title: shell.title, at: Date.now(), error }
  show()
  showLiveWindow(null, { focus: false })
}

export function forgetStartShell(): void {
  shell = null
}

export function dismissFailedStart(): void {
  if (shell?.error) forgetStartShell()
}

function show(): void {
  const starting = startingShell()
  if (starting) broadcast({ state: { recording: false, starting }, segments: [] })
}
