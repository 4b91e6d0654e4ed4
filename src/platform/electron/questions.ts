// Questions to the user hang from a window: on a Mac, one that belongs to no window holds up the whole application, and
// with it the work that it asks about.

import { BrowserWindow, dialog, type MessageBoxOptions } from 'electron'
import type { Question } from '../desktop.ts'
import { windowOf } from './window.ts'

/** What waits for an answer, and how to take the question back. */
const waiting = new Map<Promise<unknown>, AbortController>()

export async function ask(question: Question): Promise<number> {
  const { message, detail, buttons, defaultButton, cancelButton, kind } = question
  const options: MessageBoxOptions = {
    message,
    detail,
    buttons,
    defaultId: defaultButton,
    cancelId: cancelButton,
    type: kind,
  }
  const owner = BrowserWindow.getAllWindows().find(canCarry)
  if (!owner) return (await dialog.showMessageBox(options)).response

  windowOf(owner)?.show()
  const withdrawal = new AbortController()
  const answer = dialog.showMessageBox(owner, { ...options, signal: withdrawal.signal })
  waiting.set(answer, withdrawal)
  try {
    return (await answer).response
  } finally {
    waiting.delete(answer)
  }
}

/** Neither a panel, which may go at any moment, nor a window that waits hidden for its use. */
function canCarry(window: BrowserWindow): boolean {
  return !window.isAlwaysOnTop() && (window.isVisible() || window.isMinimized())
}

export function isAsking(): boolean {
  return waiting.size > 0
}

/** Each counts as cancelled. */
export async function withdrawQuestions(): Promise<void> {
  const answers = [...waiting.keys()]
  for (const withdrawal of waiting.values()) withdrawal.abort()
  await Promise.allSettled(answers)
}
