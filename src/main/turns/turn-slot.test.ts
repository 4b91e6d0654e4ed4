import { beforeEach, expect, test } from 'vitest'
import { endOfOutput } from '../../shared/chat/agent-output.ts'
import type { BotMessage, RunningTurn } from '../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import {
  answerWhenFree,
  assistantFree,
  beginWhenFree,
  clearChat,
  runningTurn,
  takeTurn,
  takeUnaskedTurn,
} from './turn-slot.ts'

/** The label, the status and the number of waiting messages in each event that the pages got. */
const told: unknown[] = []
/** What the agent has written, as a page knows it that was open all the time. */
let shown = ''
let deltas = 0
const send = (event: string, news: unknown) => {
  if (event === 'bot:delta') {
    deltas++
    shown = endOfOutput(shown + (news as { chunk: string }).chunk)
    return
  }
  expect(event).toBe('bot:status')
  const turn = news as RunningTurn | null
  shown = turn?.output ?? ''
  told.push(turn && [turn.label, turn.status, turn.waiting.length])
}
useFreshHome()
useBareDesktop({ windows: { all: () => [{ send }] as never } })
beforeEach(() => {
  told.length = 0
})

const message1: BotMessage = { role: 'user', content: 'Hello', ts: 1 }
const message2 = { ...message1, ts: 2 }

/** Takes the turn until it is told to end, or cancelled. */
function hold(label: string) {
  const work = Promise.withResolvers<string>()
  const ended = takeTurn(label, ({ signal }) => {
    signal.addEventListener('abort', () => work.reject(signal.reason))
    return work.promise
  })
  return { ended, end: () => work.resolve(`${label} done`) }
}

test('only one turn runs at a time; waiting messages come next, then tasks, then the queue', async () => {
  const begun: string[] = []
  const stopHearing = assistantFree.on(() => void begun.push('queue'))
  const first = hold('  Why is the sky\nblue, and why is it not green or even red? ')
  expect(await takeTurn('Another', async () => begun.push('never'))).toBe('busy')

  const taskRun = Promise.withResolvers<void>()
  const task = () => {
    void takeTurn('Task', () => taskRun.promise)
    begun.push('task')
  }
  beginWhenFree(task)
  beginWhenFree(task)
  beginWhenFree(() => void begun.push('task that is no longer wanted'))
  beginWhenFree(() => {
    throw new Error('broken')
  })
  const answering = Promise.withResolvers<BotMessage[]>()
  for (const message of [message1, message2]) {
    answerWhenFree([message], (all) => void takeTurn('Messages', async () => answering.resolve(all)))
  }
  expect(runningTurn()).toMatchObject({ label: 'Why is the sky blue, and why is it not …', waiting: [1, 2] })
  expect(begun).toEqual([])

  first.end()
  expect(await first.ended).toContain('done')
  expect(await answering.promise).toEqual([message1, message2])
  await Promise.resolve()
  expect(begun).toEqual(['task'])
  taskRun.resolve()
  await expect.poll(runningTurn).toBeNull()
  expect(begun).toEqual(['task', 'task that is no longer wanted', 'queue'])
  stopHearing()
})

test('pages are told about each change of a turn, and nothing more from one that was cancelled', async () => {
  let late = (_status: string) => {}
  const failed = takeTurn('Search', async ({ signal, setStatus }) => {
    late = setStatus
    setStatus('Searching…')
    await new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
  answerWhenFree([message1], () => expect.fail('was forgotten'))
  await Promise.all([clearChat(), expect(failed).rejects.toThrow('cleared')])
  const next = hold('Next')
  late('Still searching…')
  next.end()
  await next.ended
  expect(told).toEqual([
    ['Search', '', 0],
    ['Search', 'Searching…', 0],
    ['Search', 'Searching…', 1],
    ['Search', 'Searching…', 0],
    null,
    ['Next', '', 0],
    null,
  ])
})

test('pages are told a few times a second what an agent writes, and one that opens late knows the same', async () => {
  await takeTurn('Search', async ({ setStatus, showOutput }) => {
    setStatus('Starting…')
    for (let at = 0; at < 50_000; at++) showOutput!(`${at} `)
    await expect.poll(() => shown).toMatch(/ 49999 $/)
    showOutput!('Done.')
    await expect.poll(() => shown).toMatch(/ 49999 Done\.$/)
    expect(runningTurn()).toMatchObject({ status: '', output: shown })
    expect(deltas).toBeLessThan(10)

    // What was written just before the agent ended isn't told any more.
    showOutput!('Bye.')
    setStatus('')
    await new Promise((passed) => setTimeout(passed, 200))
    expect([shown, runningTurn()!.output]).toEqual(['', ''])
    showOutput!('Late.')
  })
  await new Promise((passed) => setTimeout(passed, 200))
  expect(shown).toBe('')
})

test('a turn that nobody asked for is not shown, and is cancelled when there is something else to do', async () => {
  const lookAround = () =>
    takeUnaskedTurn(async ({ signal, setStatus }) => {
      setStatus('Looking around…')
      await new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    })
  const first = expect(lookAround()).rejects.toThrow('has to give way')
  expect(told.filter(Boolean)).toEqual([])
  expect(await takeTurn('Approved', async () => expect.fail('ran beside it'))).toBe('busy')
  await first

  const second = expect(lookAround()).rejects.toThrow('has to give way')
  const answering = Promise.withResolvers<void>()
  answerWhenFree([message1], () => void takeTurn('Hello', () => answering.promise))
  expect(runningTurn()).toMatchObject({ startedAt: message1.ts, waiting: [] })
  await second
  expect(runningTurn()).toMatchObject({ label: 'Hello' })
  expect(await takeUnaskedTurn(async () => expect.fail('ran beside it'))).toBe('busy')
  answering.resolve()
  await expect.poll(runningTurn).toBeNull()

  const third = expect(lookAround()).rejects.toThrow('has to give way')
  await new Promise<void>((begin) => beginWhenFree(begin))
  await third
})
