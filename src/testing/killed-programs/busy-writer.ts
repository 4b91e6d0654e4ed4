// A program for `crashes.test.ts`. It stores to-dos, scheduled tasks, memories and messages until it is killed, and writes a line
// each time something is stored.

import { writeSync } from 'node:fs'
import { flushCompileCache } from 'node:module'
import { conversation } from '../../main/chat/conversation.ts'
import { saveMemory } from '../../main/memory/change-memories.ts'
import { createSchedule } from '../../main/tasks/schedules/schedules.ts'
import { addTodo } from '../../main/tasks/todos.ts'
import { type Desktop, useDesktop } from '../../platform/desktop.ts'

useDesktop({ application: { version: '1.2.3' }, windows: { all: () => [] } } as unknown as Desktop)

// The compiled code is stored now, since a killed process can't do it at its end. The next start is then three times as fast.
flushCompileCache()

const round = process.argv[2]!
const chat = await conversation()
for (let count = 0; ; count++) {
  const words = `${round}-${count}`
  const confirm = (store: string) => writeSync(1, `${store} ${words}\n`)
  addTodo(words, 'manual')
  confirm('todo')
  createSchedule({
    title: words,
    instruction: words,
    origin: 'user',
    quotesOthers: false,
    spec: { kind: 'daily', hh: 9, mm: 0 },
  })
  confirm('schedule')
  await saveMemory({ name: `kept-${words}`, description: words, body: words })
  await saveMemory({ name: 'latest', description: words, body: words })
  confirm('memory')
  await chat.add({ role: 'user', content: words })
  confirm('message')
}
