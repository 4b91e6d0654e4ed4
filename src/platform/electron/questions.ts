// Asks the user questions. Each question is attached to a window, because on a Mac a dialog without a window blocks the whole
// application, including the work that the question is about.

import { BrowserWindow, dialog, type MessageBoxOptions } from 'electron'
import type { DesktopWindow, Question } from '../desktop.ts'
import { windowOf } from './window.ts'

/** The open questions, each with the controller that withdraws it. */
const waiting = new Map<Promise<unknown>, AbortController>()

let openParent: () => DesktopWindow

export function openParentWith(open: () => DesktopWindow): void {
  openParent = open
}

export async function ask(question: Question, withdrawn?: AbortSignal): Promise<number> {
  const { message, detail, buttons, defaultButton, cancelButton, kind } = question
  const options: MessageBoxOptions = {
    message,
    detail,
    buttons,
    defaultId: defaultButton,
    cancelId: cancelButton,
    type: kind,
  }
  const owner = BrowserWindow.getAllWindows().find(canCarry) ?? BrowserWindow.fromId(openParent().id)!
  windowOf(owner)?.show()
  const withdrawal = new AbortController()
  withdrawn?.addEventListener('abort', () => withdrawal.abort(), { once: true })
  const answer = dialog.showMessageBox(owner, { ...options, signal: withdrawal.signal })
  waiting.set(answer, withdrawal)
  try {
    return (await answer).response
  } finally {
    waiting.delete(answer)
  }
}

/** Whether a question can be attached to a window. Panels may disappear at any moment, and hidden windows aren't in use. */
function canCarry(window: BrowserWindow): boolean {
  return !window.isAlwaysOnTop() && (window.isVisible() || window.isMinimized())
}

export function isAsking(): boolean {
  return waiting.size > 0
}

/** Closes all open questions, as if the user had cancelled them. */
export async function withdrawQuestions(): Promise<void> {
  const answers = [...waiting.keys()]
  for (const withdrawal of waiting.values()) withdrawal.abort()
  await Promise.allSettled(answers)
}
