// What a running process costs, as the system counts it.

import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

export function memoryOf(pid: number): number {
  return Number(askSystem(pid, 'rss')) / 1024
}

/** Seconds of one processor core that it has used since its start. */
export function processorSecondsOf(pid: number): number {
  if (process.platform === 'linux') {
    // The system's own program knows full seconds only.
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
