import { format } from 'node:util'
import { dataPath } from '../data-folder.ts'
import { appendLine } from './append-line.ts'

const MAX_BYTES = 5 * 1024 * 1024

export function mainLogPath(): string {
  return dataPath('logs', 'main.log')
}

let isInstalled = false

/** From now on, writes every line that the core logs to a file as well. */
export function installFileLogging(): void {
  if (isInstalled) return
  isInstalled = true
  for (const level of ['log', 'warn', 'error'] as const) {
    const toTerminal = console[level]
    console[level] = (...args: unknown[]) => {
      toTerminal(...args)
      writeLine(level, args)
    }
  }
}

/** The folder of a meeting is named after its time and title. The title would outlive the meeting here. */
const TITLE_IN_NAME = /(?<=\b\d\d-\d\d-\d\d_)[^\s"'`/,;:)\]}]+/g

// Synchronous, so that the file contains the last line before a crash.
function writeLine(level: string, args: unknown[]): void {
  const line = format(...args).replace(TITLE_IN_NAME, '…')
  appendLine(mainLogPath(), `${new Date().toISOString()} [${level}] ${line}`, MAX_BYTES)
}
