/*
 * Runs the bridge over a recording transport and checks the channels it uses against those spelled
 * out in the source text of the contract folder. A test calls methods of the bridge and then reads
 * the lists that listeningBridge returns with it. Each call builds fresh lists, so nothing leaks
 * from one test to another. The folders are relative paths, so the tests must run from the root of
 * the project.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createBridge } from './ombrel.ts'

type Call = [channel: string, args: unknown[]]

function listeningBridge() {
  const asked: Call[] = []
  const listeners = new Map<string, Set<(...payload: unknown[]) => void>>()
  const bridge = createBridge({
    ask: async (channel, args) => void asked.push([channel, args]),
    listen(channel, listener) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => all.delete(listener)
    },
    tell: () => {},
    pathForFile: () => '/a/file',
  })
  const push = (channel: string, ...payload: unknown[]) => {
    for (const listener of listeners.get(channel) ?? []) listener(...payload)
  }
  return { bridge, asked, listeners, push }
}

/** The channels that the files of a folder name, each with its file. */
function channelsIn(folder: string, pattern: RegExp) {
  return readdirSync(folder).flatMap((file) =>
    Array.from(readFileSync(`${folder}/${file}`, 'utf8').matchAll(pattern), ([, channel]) => ({
      file,
      channel: channel!,
    })),
  )
}

/**
 * Requests and events look alike up to the colon. A value that begins with a square bracket marks
 * an event, so the lookahead keeps events out here.
 */
const REQUEST = /^ {2}'(\w+:\w+)': (?!\[)/gm
const EVENT = /^ {2}'([\w:-]+)': \[/gm

const CONTRACT = 'src/shared/contract'

test('every request and event is in the bridge', () => {
  const { bridge, asked, listeners } = listeningBridge()
  for (const group of Object.values(bridge)) {
    // One function serves both kinds of method: a subscription takes it as its listener, a request
    // merely passes it on as an argument.
    for (const method of Object.values(group)) (method as (value: unknown) => unknown)(() => {})
  }
  const inContract = (pattern: RegExp) => new Set(channelsIn(CONTRACT, pattern).map(({ channel }) => channel))
  expect(new Set(asked.map(([channel]) => channel))).toEqual(inContract(REQUEST))
  expect(new Set(listeners.keys())).toEqual(inContract(EVENT))
})

test('each request is in files that are named by the beginning of its channel', () => {
  const misplaced = [CONTRACT, 'src/main/app/requests']
    .flatMap((folder) => channelsIn(folder, REQUEST))
    .filter(({ file, channel }) => {
      // For "screenText:state" the family becomes "screen-text". Taking it out of "screen-text.ts"
      // leaves ".ts", which passes; a file without the family keeps its first letter and is
      // reported.
      const family = channel.split(':')[0]!.replace(/[A-Z]/g, '-$&').toLowerCase()
      return !/^[-.]/.test(file.replace(family, ''))
    })
  expect(misplaced).toEqual([])
})

test('methods pack their arguments as the handlers read them', () => {
  const { bridge, asked } = listeningBridge()
  bridge.todos.setDone('a', true)
  bridge.meetings.setActionChecked('m', 'k', false)
  bridge.tools.openWeb('/help')
  expect(asked).toEqual([
    ['todos:setDone', [{ id: 'a', done: true }]],
    ['meetings:setActionChecked', [{ id: 'm', key: 'k', checked: false }]],
    ['gateway:openWeb', ['/help']],
  ])
})

test('unsubscribing removes only that one listener, and an event without content has no argument', () => {
  const { bridge, push } = listeningBridge()
  const heard: unknown[][] = []
  const removeFirst = bridge.todos.onChanged((...payload: unknown[]) => heard.push(['first', ...payload]))
  bridge.todos.onChanged((...payload: unknown[]) => heard.push(['second', ...payload]))
  removeFirst()
  // Removing a listener twice must do no harm to the second one.
  removeFirst()
  push('todos:changed', {})
  expect(heard).toEqual([['second']])

  const presets: string[] = []
  bridge.win.onChatPreset((text) => presets.push(text))
  push('chat-preset')
  push('chat-preset', 7)
  expect(presets).toEqual(['', '7'])
})
