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

// Synchronous, so that the file contains the last line before a crash.
function writeLine(level: string, args: unknown[]): void {
  appendLine(mainLogPath(), `${new Date().toISOString()} [${level}] ${format(...args)}`, MAX_BYTES)
}
