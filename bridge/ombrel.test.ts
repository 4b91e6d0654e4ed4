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

// The numbers show when a request or an event is lost. They change when one is added or removed on purpose.
const REQUESTS = 283
const EVENTS = 48

test('every request and event is in the bridge', () => {
  const { bridge, asked, listeners } = listeningBridge()
  for (const group of Object.values(bridge)) {
    for (const method of Object.values(group)) (method as (value: unknown) => unknown)(() => {})
  }
  const requests = new Set(asked.map(([channel]) => channel))
  expect(requests.size).toBe(REQUESTS)
  expect(listeners.size).toBe(EVENTS)
})

test.each(['src/shared/contract', 'src/main/app/requests'])(
  'each request in %s is in a file that is named by the beginning of its channel',
  (folder) => {
    const found = readdirSync(folder).flatMap((file) => {
      const requests = readFileSync(`${folder}/${file}`, 'utf8').matchAll(/^ {2}'(\w+):\w+': (?!\[)/gm)
      return Array.from(requests, ([, family]) => ({
        file,
        family: family!.replace(/[A-Z]/g, '-$&').toLowerCase(),
      }))
    })
    expect(found).toHaveLength(REQUESTS)
    expect(found.filter(({ file, family }) => !/^[-.]/.test(file.replace(family, '')))).toEqual([])
  },
)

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
  removeFirst()
  push('todos:changed', {})
  expect(heard).toEqual([['second']])

  const presets: string[] = []
  bridge.win.onChatPreset((text) => presets.push(text))
  push('chat-preset')
  push('chat-preset', 7)
  expect(presets).toEqual(['', '7'])
})
