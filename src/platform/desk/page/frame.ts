// Runs in every window's frame before the page's own script, and gives the page its way to the core.

import { createBridge, type Transport } from '../../../../bridge/ombrel.ts'
import { type PageMessage, packArguments, unpackArguments } from '../server/wire.ts'
import type { FrameHost } from './frame-host.ts'

type Listener = (...payload: unknown[]) => void

const host = (window.parent as unknown as { frameHost?: FrameHost }).frameHost
const answers = new Map<number, PromiseWithResolvers<unknown>>()
const listeners = new Map<string, Set<Listener>>()

// Messages are read here and not by the desk's page: lists and errors then belong to the page that gets them.
function receive(text: string): void {
  const message: PageMessage = JSON.parse(text)
  if (message.kind === 'event') {
    for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(...unpackArguments(message))
    return
  }
  const answer = answers.get(message.call)
  answers.delete(message.call)
  if (message.kind === 'answer') answer?.resolve(message.value)
  else answer?.reject(new Error(message.message))
}

// The page was opened by itself, outside the desk, when it has no host.
const page = host?.openPage(window, receive)
let calls = 0

const transport: Transport = {
  ask(channel, args) {
    const answer = Promise.withResolvers<unknown>()
    const call = ++calls
    answers.set(call, answer)
    try {
      page?.report({ kind: 'ask', call, channel, ...packArguments(args) })
    } catch (error) {
      // An error of the desk's page would be none for the page in this frame.
      receive(JSON.stringify({ kind: 'failure', call, message: (error as Error).message }))
    }
    return answer.promise
  },
  tell: (channel) => page?.report({ kind: 'tell', channel }),
  listen(channel, listener) {
    const those = listeners.get(channel) ?? new Set()
    // Each registration counts for itself, even of the same function.
    const own: Listener = (...payload) => listener(...payload)
    listeners.set(channel, those.add(own))
    return () => those.delete(own)
  },
  pathForFile: keepCopy,
}

/** The page wants the path at once, so it waits until the copy is written: both ends are on this machine. */
function keepCopy(file: File): string {
  if (!host) return ''
  const request = new XMLHttpRequest()
  request.open('POST', host.withKey(`/files/dropped?name=${encodeURIComponent(file.name)}`), false)
  request.send(file)
  return request.status === 200 ? request.responseText : ''
}

const bridge = page?.isCatcher
  ? { win: { hidePopover: () => transport.ask('win:hidePopover', []) } }
  : createBridge(transport)

Object.assign(window, { ombrel: bridge })
