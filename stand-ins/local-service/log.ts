import { appendFileSync, mkdirSync } from 'node:fs'
import { inData } from './data-folder.ts'

export function openLog(): void {
  mkdirSync(inData('logs'), { recursive: true })
}

export function log(message: string, level: 'INFO' | 'WARN' | 'ERROR' = 'INFO'): void {
  const line = { timestamp: new Date().toISOString(), level, fields: { message } }
  try {
    appendFileSync(inData('logs', 'daemon.log'), `${JSON.stringify(line)}\n`)
  } catch {
    // The data folder is being deleted. This process notices it and ends in a moment.
  }
}
