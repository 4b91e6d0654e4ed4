// Asks the operating system how much memory and processor time a process uses.

import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

/** Returns the memory of a process in MB. */
export function memoryOf(pid: number): number {
  return Number(askSystem(pid, 'rss')) / 1024
}

/** Returns how many seconds of processor time a process has used since its start. */
export function processorSecondsOf(pid: number): number {
  if (process.platform === 'linux') {
    // Here, `ps` only returns whole seconds.
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
      .replace(/^.*\) /s, '')
      .split(' ')
    return (Number(fields[11]) + Number(fields[12])) / TICKS_A_SECOND
  }
  const parts = askSystem(pid, 'time').split(':').map(Number)
  return parts.reduce((seconds, part) => seconds * 60 + part, 0)
}

const TICKS_A_SECOND = 100

function askSystem(pid: number, field: string): string {
  return execFileSync('ps', ['-o', `${field}=`, '-p', String(pid)], { encoding: 'utf8' }).trim()
}
