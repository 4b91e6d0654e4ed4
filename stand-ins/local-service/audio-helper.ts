// The audio helper is a program that records the sound of a call. The local service asks the application through a stream to
// start it, with three named pipes. This one only repeats what it is sent, and ends with its standard input.

import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json, type Routes } from '../serving.ts'
import { log } from './log.ts'

interface Helper {
  id: number
  /** The folder of the helper's pipes. */
  folder: string
  /** The processes that hold this side's ends of the pipes. Opening a pipe blocks until the other side opens it too. */
  ends: ChildProcess[]
  onEnd: () => void
}

/** The applications that are ready to start a helper, each with the function that sends it a request. */
const launchers = new Set<(event: unknown) => void>()
const helpers = new Map<number, Helper>()
let asked = 0

/** Asks the application to start a helper, if one is connected. `onEnd` is called when the helper has ended. */
export function startAudioHelper(meeting: string, onEnd: () => void): void {
  const [launch] = launchers
  if (!launch) {
    log('nobody offers to start the audio helper')
    return
  }
  const folder = mkdtempSync(join(tmpdir(), 'ombrel-assist-'))
  const [stdin, stdout, stderr] = ['in', 'out', 'err'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ]
  execFileSync('mkfifo', ['-m', '600', stdin, stdout, stderr])
  const speaker = spawn('/bin/sh', ['-c', 'exec cat >"$1"', 'sh', stdin], {
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const [listener, errors] = [stdout, stderr].map((pipe) =>
    spawn('/bin/sh', ['-c', 'exec cat <"$1"', 'sh', pipe], { stdio: ['ignore', 'pipe', 'ignore'] }),
  ) as [ChildProcess, ChildProcess]
  const id = ++asked
  helpers.set(id, { id, folder, ends: [speaker, listener, errors], onEnd })
  speaker.stdin.on('error', () => {}).write(`sound of ${meeting}\n`)
  listener.stdout!.on('data', (heard) => log(`audio helper ${id} carries the ${String(heard).trim()}`))
  errors.stdout!.on('data', (said) => log(`audio helper ${id}: ${String(said).trim()}`, 'ERROR'))
  launch({ op: 'spawn', id, args: ['--capture'], stdin, stdout, stderr })
}

/** Closes the helper's input, which ends the helper. */
export function endAudioHelper(): void {
  for (const { ends } of helpers.values()) ends[0]!.stdin!.end()
}

function forget({ id, folder, ends }: Helper): void {
  helpers.delete(id)
  for (const end of ends) end.kill()
  rmSync(folder, { recursive: true, force: true })
}

process.on('exit', () => {
  for (const helper of helpers.values()) forget(helper)
})

export const audioHelperRoutes: Routes = {
  'GET /v1/assist/launcher': () => ({
    events(send) {
      launchers.add(send)
      return () => launchers.delete(send)
    },
  }),
  'POST /v1/assist/launcher/(.+)': ({ fields }, id) => {
    const helper = helpers.get(Number(id))
    if (!helper) return json({ error: 'unknown_request', message: `Nobody asked for helper ${id}.` }, 404)
    log(`audio helper ${id}: ${JSON.stringify(fields)}`)
    if (fields.event !== 'spawned') {
      forget(helper)
      helper.onEnd()
    }
    return json({ ok: true })
  },
}
