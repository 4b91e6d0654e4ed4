// Runs in the frame of each window before the page's own script, and gives the page the bridge to the core.

import './safari.ts'
import { createBridge, type Transport } from '../../../../bridge/ombrel.ts'
import { type PageMessage, packArguments, unpackArguments } from '../wire.ts'
import type { FrameHost } from './frame-host.ts'

type Listener = (...payload: unknown[]) => void

const host = (window.parent as unknown as { frameHost?: FrameHost }).frameHost
const answers = new Map<number, PromiseWithResolvers<unknown>>()
const listeners = new Map<string, Set<Listener>>()

// Messages are parsed here and not in the desk's page, so that arrays and errors have the classes of the page that gets them.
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

// There is no host if somebody opens the page's address directly, outside the desk.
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
      // The error has the class of the desk's page, so a new one is made for the page in this frame.
      receive(JSON.stringify({ kind: 'failure', call, message: (error as Error).message }))
    }
    return answer.promise
  },
  tell: (channel) => page?.report({ kind: 'tell', channel }),
  listen(channel, listener) {
    const registered = listeners.get(channel) ?? new Set()
    // If the same function is registered twice, each registration counts separately.
    const own: Listener = (...payload) => listener(...payload)
    listeners.set(channel, registered.add(own))
    return () => registered.delete(own)
  },
  pathForFile: keepCopy,
}

/**
 * Copies a file to the core's machine and returns the path. The page needs it at once, so the request is synchronous. It is
 * quick, since both ends are on this machine.
 */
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
