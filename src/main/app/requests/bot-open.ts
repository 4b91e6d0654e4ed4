/*
 * Opens things outside the app for a page: an address, the Terminal or the place of a log file.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { resolve, sep } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import type { BotOpenRequests } from '../../../shared/contract/bot-open.ts'
import { text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { mainLogPath } from '../../foundation/log/file-log.ts'
import { openExternalSafe } from '../../foundation/network/links.ts'
import type { HandlersOf } from './handlers.ts'

export const botOpenHandlers: HandlersOf<BotOpenRequests> = {
  'bot:openUrl': (url) => openExternalSafe(text(url)),
  'bot:openTerminal': () => {
    const opening = spawn('/usr/bin/open', ['-a', 'Terminal'], { stdio: 'ignore' })
    // A program that can't be started reports this as an event, and an `error` event without a
    // listener would be thrown as an uncaught exception.
    opening.on('error', (error) => console.warn('[ipc] the Terminal could not be opened:', error))
  },
  'bot:revealLog': (path) => desktop.open.reveal(logFile(path)),
}

/** Returns the log file that a page asks for. If that isn't in the log folder, returns the main log. */
function logFile(asked: unknown): string {
  const logs = dataPath('logs')
  if (typeof asked === 'string') {
    // `resolve` removes any '..' before the comparison. The separator after the folder keeps out a
    // neighbour such as "logs-old", which starts with the same letters.
    const path = resolve(asked)
    if (path.startsWith(logs + sep) && existsSync(path)) return path
  }
  return mainLogPath()
}
