import { expect, test } from 'vitest'
import { eventsToCome, requestsToCome } from '../src/shared/contract/to-come.ts'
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

test('every request and event of the system is either in the bridge or named as still to come', () => {
  const { bridge, asked, listeners } = listeningBridge()
  for (const group of Object.values(bridge)) {
    for (const method of Object.values(group)) (method as (value: unknown) => unknown)(() => {})
  }
  const requests = new Set([...asked.map(([channel]) => channel), ...requestsToCome])
  const events = new Set([...listeners.keys(), ...eventsToCome])
  // 265 of the system, those that bring a deleted to-do, task, memory, dictation and term back, the one that tells a
  // page of its snap, the one that links the mentions of several pages, the one for the pictures of the chat, those that
  // tell who has got something, the one for keys that others hold, and the one by which a card goes.
  expect(requests.size).toBe(277)
  // 44 of the system, the one by which two windows keep their notes together, the one that tells of changed pages, and the
  // one that tells for what a change of the account waits.
  expect(events.size).toBe(47)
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

test('a remover takes away its own listener alone, and a signal carries nothing', () => {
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
