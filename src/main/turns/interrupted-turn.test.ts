import { beforeEach, expect, test, vi } from 'vitest'
import type { BotMessage, RunningTurn } from '../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { atEachMoment } from '../../testing/each-moment.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { calling, IN_HOUSE, saying } from '../../testing/models.ts'
import { readData } from '../../testing/stored-meeting.ts'
import { createSchedule } from '../tasks/schedules/schedules.ts'
import { sendMessage } from './messages/send-message.ts'
import { runScheduledTask } from './scheduled/scheduled-run.ts'
import { cancelTurn, clearChat, runningTurn } from './turn-slot.ts'

/** What the page shows. */
const page = { rows: [] as string[], turn: null as RunningTurn | null }
let tellFree = () => {}
function send(event: string, told: unknown): void {
  if (event === 'bot:done') page.rows.push((told as { message: BotMessage }).message.content)
  if (event !== 'bot:status') return
  page.turn = told as RunningTurn | null
  if (!page.turn) tellFree()
}

vi.mock('../windows/banner-window.ts', () => ({ showBanner: () => {} }))
useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [{ send }] as never }, power: { isOnline: () => true } })
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})

const task = {
  title: 'Milk',
  instruction: 'Look for milk',
  spec: { kind: 'daily', hh: 9, mm: 0 },
  origin: 'user',
  quotesOthers: false,
} as const
const ASK = {
  message: () => sendMessage({ text: 'Is there milk?' }),
  task: () => runScheduledTask(createSchedule(task)),
}

/** Has the assistant look for something and answer, and waits until it is free again. */
async function work(kind: 'message' | 'task'): Promise<void> {
  answer(IN_HOUSE, calling('search_memory', { query: 'milk' }), saying('There is.'))
  const isFree = new Promise<void>((resolve) => {
    tellFree = resolve
  })
  await ASK[kind]()
  await isFree
}

const stored = () =>
  (JSON.parse(readData('bot/conversation.json')).messages as BotMessage[]).map(({ content }) => content)

async function clear(): Promise<void> {
  await clearChat()
  page.rows = []
}

test.each(['message', 'task'] as const)(
  'a chat that is cleared at any moment of a turn for a %s stays empty',
  async (kind) => {
    await atEachMoment({
      work: () => work(kind),
      interrupt: clear,
      check() {
        expect([stored(), page, runningTurn()]).toEqual([[], { rows: [], turn: null }, null])
      },
    })
  },
)

test.each([
  ['message', ['Is there milk?']],
  ['task', ['⏰ Milk']],
] as const)(
  'a %s that is cancelled at any moment ends with its answer or with "Cancelled."',
  async (kind, before) => {
    await atEachMoment({
      work: () => work(kind),
      interrupt: cancelTurn,
      async check() {
        expect([page.turn, runningTurn()]).toEqual([null, null])
        expect(stored()).toEqual([...before, expect.stringMatching(/^(?:Cancelled|There is)\.$/)])
        await clear()
      },
    })
  },
)
