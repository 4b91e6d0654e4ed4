// Runs small programs again and again. To start a program, some systems first copy the map of the starting process's whole
// memory, and a core with years of pages stands still meanwhile for tens of milliseconds. So a small shell stays beside the
// core and starts them. The shell ends when its input does, which is when the core ends or crashes.

import { type ChildProcessByStdio, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { signalGroup } from '../../foundation/system/signal-group.ts'

const LIMIT_MS = 4000

/**
 * After the output of each program come a zero byte and the program's exit code. Each command has one line, so a line break
 * inside an argument is written as `$newline`.
 */
const LOOP = `newline='\n'; while IFS= read -r command; do eval "$command" </dev/null; printf '\\0%d\\n' $?; done`
const END = /\0(\d+)\n$/

let shell: ChildProcessByStdio<Writable, Readable, null> | null = null

/** Returns what a program prints, or null when it fails or takes too long. Only one may run at a time. */
export function outputOf(program: string, ...args: string[]): Promise<string | null> {
  shell ??= startShell()
  const running = shell
  return new Promise((resolve) => {
    let output = ''
    const finish = (answer: string | null) => {
      clearTimeout(timer)
      running.stdout.off('data', read)
      running.off('exit', fail)
      running.off('error', fail)
      resolve(answer)
    }
    const read = (chunk: string) => {
      output += chunk
      const [end, code] = END.exec(output) ?? []
      if (end) finish(code === '0' ? output.slice(0, -end.length) : null)
    }
    const fail = () => finish(null)
    const giveUp = () => {
      signalGroup(running.pid, 'SIGKILL')
      // A program that waits for a broken disk can't be ended. Nobody waits for it, and the next program gets another shell.
      if (shell === running) shell = null
      finish(null)
    }
    const timer = setTimeout(giveUp, LIMIT_MS)
    running.stdout.on('data', read)
    running.on('exit', fail)
    running.on('error', fail)
    running.stdin.write(`${[program, ...args].map(quoted).join(' ')}\n`)
  })
}

const quoted = (word: string) => `'${word.replaceAll("'", `'\\''`).replaceAll('\n', `'"$newline"'`)}'`

function startShell(): NonNullable<typeof shell> {
  // A shell with a process group of its own can be ended together with the program that it waits for.
  const started = spawn('/bin/sh', ['-c', LOOP], { detached: true, stdio: ['pipe', 'pipe', 'ignore'] })
  const forget = () => {
    if (shell === started) shell = null
  }
  started.on('exit', forget)
  started.on('error', forget)
  started.stdin.on('error', () => {})
  started.stdout.setEncoding('utf8')
  started.unref()
  return started
}
