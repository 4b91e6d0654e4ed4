// How the application ends when the terminal asks for it, and how it starts again.

import { app } from 'electron'
import { quitOnSignals } from '../quit-on-signals.ts'

/**
 * Whoever starts the application may want to start it again by themselves, and names here the exit code that asks for
 * it. `npm start` does: a process that Electron had started would have lost the programs that it looks after.
 */
const RESTART_CODE = Number(process.env.OMBREL_RESTART_CODE)

let startsAgain = false

export function relaunch(): void {
  if (RESTART_CODE) startsAgain = true
  else app.relaunch()
}

export function exit(code: number): void {
  app.exit(startsAgain ? RESTART_CODE : code)
}

// By itself Electron asks nobody any more when a signal comes again, which it does at once. It begins to listen shortly
// before it is ready, and whoever listens last is the one that hears.
app.once('ready', () => quitOnSignals({ quit: () => app.quit(), exit }))
