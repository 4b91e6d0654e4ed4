// The "start shell": what the live window shows between the user's click on "record" and the moment when the local
// service lists the recording, or says why it could not start.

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
  // A start with a note has no time limit, since setting up the recorder takes minutes: the live window closes itself
  // when there is no shell to show.
  if (!note && Date.now() - at > (error ? FAILED_SHELL_MS : START_SHELL_MS)) return null
  return { title, ...(note && { note }), ...(error && { error }) }
}

export function openStartShell(title: string): void {
  shell = { title, at: Date.now() }
  show()
  hidePopover()
  showLiveWindow()
}

/** Shows what the start is waiting for; without a note, that line goes away. */
export function sayInStartShell(note?: string): void {
  if (!shell || shell.error) return
  shell = { title: shell.title, at: Date.now(), note }
  show()
}

/** Shows why a recording could not start when the live window has not been opened for it yet. */
export function showFailedStart(title: string, error: string): void {
  openStartShell(title)
  failStartShell(error)
}

/** Shows why the start failed, unless a poll has found the recording running after all: the shell is gone then. */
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
