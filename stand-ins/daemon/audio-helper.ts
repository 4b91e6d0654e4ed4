import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json, type Routes } from '../serving.ts'
import { log } from './log.ts'

// The program that carries a meeting's sound. The application starts it when it is asked on its stream, with three named
// pipes; it then says back what it hears, and lives until its standard input ends.

interface Helper {
  id: number
  /** Where its pipes lie. */
  folder: string
  /** This side's ends of the pipes: whoever opens one of them waits for the other side. */
  ends: ChildProcess[]
  onEnd: () => void
}

/** Whoever offers to start programs. */
const launchers = new Set<(event: unknown) => void>()
const helpers = new Map<number, Helper>()
let asked = 0

/** Asks for a helper, when somebody is there who may start it. `onEnd` is called once it is no more. */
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

/** Its input ends, and so does the helper. */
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
