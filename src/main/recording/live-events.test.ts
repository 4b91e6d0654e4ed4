/*
 * Connects the live window's interim lines to a local HTTP server that plays the event stream. A
 * test polls to open the stream, writes events into the latest response and compares what the page
 * received. The clock and the sweep interval are faked, while network traffic and `setTimeout`
 * stay real, so steps that depend on a response have to be awaited.
 */
import { createServer, type ServerResponse } from 'node:http'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { listen } from '../../testing/listen.ts'
import { writeEndpoint } from '../../testing/local-programs.ts'
import { warmLiveWindow } from '../windows/live-window.ts'
import { keepLiveEvents } from './live-events.ts'
import { pollWanted, recorder } from './recorder.ts'

const desk = createDesk()
useDesktop(desk)
warmLiveWindow()
const page = desk.seat.openPage(desk.windows.all()[0]!)
const pushed = () => page.received.map(([, interim]) => interim)
let opened = 0
let isRefusing = false
let stream: ServerResponse

const service = createServer((_, response) => {
  opened += 1
  response.writeHead(isRefusing ? 503 : 200, { 'Content-Type': 'text/event-stream' })
  if (isRefusing) response.end()
  else response.flushHeaders()
  stream = response
})
const address = await listen(service)
afterAll(() => {
  service.closeAllConnections()
  service.close()
})

useFreshHome()
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  writeEndpoint(`${address}/mcp`)
  page.received.splice(0)
  opened = 0
  isRefusing = false
})
afterEach(() => {
  recorder.leave()
  vi.useRealTimers()
})

const until = (condition: () => unknown) => vi.waitFor(() => expect(condition()).toBeTruthy())
const lines = (...texts: [channel: number, text: string][]) => ({
  sessionId: 'm1',
  lines: texts.map(([channel, text]) => ({ channel, text })),
})

const poll = () => keepLiveEvents(recorder.follow({ id: 'm1', title: 'Sync' }))

async function open(): Promise<void> {
  // Counts from the current number, so it also works for a second stream within one test.
  const before = opened
  poll()
  await until(() => opened > before)
}

function send(event: unknown): void {
  stream.write(`data: ${JSON.stringify(event)}\r\n\r\n`)
}

test('each channel has one line with the words of its unfinished sentence', async () => {
  const final = vi.fn()
  const forget = pollWanted.on(final)
  await open()
  // Only the first of these three is pushed: the second is equal once trimmed, and the third is
  // blank.
  send({ kind: 'interim', channel: 1, text: ' 我们 ' })
  send({ kind: 'interim', channel: 1, text: '我们' })
  send({ kind: 'interim', channel: 1, text: ' ' })
  // Covers a comment, broken JSON, and an event that spans two data lines and two writes. It names
  // no channel, so it belongs to channel 0.
  stream.write(': a comment\n\ndata: {broken\n\ndata: {"kind":"interim",\ndata: "text":"Good')
  await until(() => pushed().length === 1)
  stream.write(' morning"}\n\n')
  await until(() => pushed().length === 2)
  send({ kind: 'utterance', channel: 1 })
  // Channel 2 has no line, so nothing is pushed, but a poll is still asked for.
  send({ kind: 'utterance', channel: 2 })
  await until(() => final.mock.calls.length === 2)
  forget()
  expect(pushed()).toEqual([
    lines([1, '我们']),
    lines([0, 'Good morning'], [1, '我们']),
    lines([0, 'Good morning']),
  ])

  // A line goes only when a sweep finds it older than 8 seconds. The sweep at 8 seconds is still
  // too early, the one at 10 removes it.
  vi.advanceTimersByTime(8000)
  expect(pushed()).toHaveLength(3)
  vi.advanceTimersByTime(2000)
  expect(pushed().slice(3)).toEqual([lines()])
})

test('a stream that ended or was refused is opened again after a pause, not at every poll', async () => {
  await open()
  send({ kind: 'interim', text: 'half a sen' })
  await until(() => pushed().length === 1)
  stream.end()
  await until(() => pushed().length === 2)
  expect(pushed()[1]).toEqual(lines())

  isRefusing = true
  poll()
  expect(opened).toBe(1)
  vi.advanceTimersByTime(5000)
  await open()
  // Gives the client real time to see the refusal, from which the next pause is counted.
  await new Promise((resume) => setTimeout(resume, 50))
  poll()
  expect(opened).toBe(2)

  // The wait also ends when the clock is set back.
  vi.setSystemTime(Date.now() - 3_600_000)
  poll()
  await until(() => opened === 3)
})

test('the end of the meeting clears the lines, and words that arrive later are ignored', async () => {
  await open()
  send({ kind: 'interim', text: 'so then' })
  send({ kind: 'stopped' })
  send({ kind: 'interim', text: 'too late' })
  await until(() => pushed().length === 2)
  // A meeting that stopped sets no retry pause, so this poll connects at once.
  await open()
  send({ kind: 'interim', text: 'and again' })
  await until(() => pushed().length === 3)
  expect(pushed()).toEqual([lines([0, 'so then']), lines(), lines([0, 'and again'])])
})
