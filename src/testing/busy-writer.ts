// Writes to what must outlive a crash until it is killed, and says each time what it knows to be stored.

import { writeSync } from 'node:fs'
import { flushCompileCache } from 'node:module'
import { conversation } from '../main/chat/conversation.ts'
import { saveMemory } from '../main/memory/change-memories.ts'
import { createSchedule } from '../main/tasks/schedules/schedules.ts'
import { addTodo } from '../main/tasks/todos.ts'
import { type Desktop, useDesktop } from '../platform/desktop.ts'

useDesktop({ application: { version: '1.2.3' }, windows: { all: () => [] } } as unknown as Desktop)

// It is killed before it could do so by itself, and the next one starts three times as fast.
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
