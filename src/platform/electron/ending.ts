// Ends the application on Ctrl+C in the terminal, and starts it again.

import { app } from 'electron'
import { quitOnSignals } from '../quit-on-signals.ts'

/**
 * The exit code with which the application asks the program that has started it for a restart. `npm start` sets it: if Electron
 * restarted the application itself, `npm start` would end, and with it the stand-ins that it runs.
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

// Electron would quit without asking at the second signal, which follows the first at once. Its own listeners are added shortly
// before it is ready, and only the last listener is called, so ours are added afterwards.
app.once('ready', () => quitOnSignals({ quit: () => app.quit(), exit }))
