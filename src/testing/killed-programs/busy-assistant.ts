// A program for `crashes.test.ts`. It answers messages and runs scheduled tasks until it is killed. Each time something must
// not be lost any more, it writes a line. With the argument "last", it only finishes what is left and then writes "idle".

import { mkdirSync, writeFileSync, writeSync } from 'node:fs'
import { flushCompileCache } from 'node:module'
import { setTimeout as wait } from 'node:timers/promises'
import { dataPath } from '../../main/foundation/data-folder.ts'
import { checkTasksSoon, startScheduleRunner } from '../../main/heartbeat/schedule-runner.ts'
import { readSchedules, schedulesChanged } from '../../main/tasks/schedules/schedule-store.ts'
import { createSchedule } from '../../main/tasks/schedules/schedules.ts'
import { sendMessage } from '../../main/turns/messages/send-message.ts'
import { type Desktop, useDesktop } from '../../platform/desktop.ts'

useDesktop({
  application: { version: '1.2.3' },
  on: () => {},
  power: { isOnline: () => true },
  windows: { all: () => [] },
} as unknown as Desktop)
const http = { url: 'http://127.0.0.1:1/mcp', token: 'token' }
mkdirSync(dataPath(), { recursive: true })
writeFileSync(dataPath('daemon.endpoint.json'), JSON.stringify({ pid: 42, http }))
globalThis.fetch = async () => Response.json({ choices: [{ message: { content: 'Nothing new.' } }] })
for (const level of ['log', 'warn', 'error'] as const) console[level] = () => {}

// The compiled code is stored now, since a killed process can't do it at its end. The next start is then three times as fast.
flushCompileCache()

const confirm = (what: string) => writeSync(1, `${what}\n`)

function schedule(title: string, instruction: string): void {
  const spec = { kind: 'once', at: Date.now() + 15 + Math.random() * 15 }
  createSchedule({ title, instruction, spec, origin: 'user', quotesOthers: false })
  confirm(`⏰ ${title}`)
}

schedulesChanged.on(checkTasksSoon)
startScheduleRunner()
checkTasksSoon()
const life = process.argv[2]!
for (let count = 0; life !== 'last'; count++) {
  const words = `${life}-${count}`
  schedule(`reminder ${words}`, 'Remind me')
  schedule(`task ${words}`, 'Look for news')
  await sendMessage({ text: words })
  confirm(words)
  await wait(20)
}
while (readSchedules().some(({ enabled, retryAt }) => enabled || retryAt)) await wait(20)
confirm('idle')
