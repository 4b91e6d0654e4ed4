/*
 * Appends each message to the daemon's log as one line of JSON, creating the folder first if
 * necessary.
 */
import { appendFileSync, mkdirSync } from 'node:fs'
import { inData } from './data-folder.ts'

export function log(message: string, level: 'INFO' | 'WARN' | 'ERROR' = 'INFO'): void {
  mkdirSync(inData('logs'), { recursive: true })
  const line = { timestamp: new Date().toISOString(), level, fields: { message } }
  appendFileSync(inData('logs', 'daemon.log'), `${JSON.stringify(line)}\n`)
}
