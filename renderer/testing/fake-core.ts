// Stands in for the core in tests of page code. Uses the real bridge, and answers requests as the test says.

import { createBridge } from '../../bridge/ombrel.ts'
import type { EventName, PushedEvents } from '../../src/shared/contract/events.ts'
import type { Requests } from '../../src/shared/contract/requests.ts'
import type { ActionToastDetail } from '../app/toast.tsx'

type Answers = {
  [C in keyof Requests]?: (
    ...args: Parameters<Requests[C]>
  ) => ReturnType<Requests[C]> | Promise<ReturnType<Requests[C]>>
}

/** Puts the bridge on the page. Import the page's modules after this call, since they look for the bridge when they load. */
export function installFakeCore(answers: Answers) {
  const asked: string[] = []
  const listeners = new Map<string, Set<(...payload: unknown[]) => void>>()

  const ombrel = createBridge({
    async ask(channel, args) {
      asked.push(channel)
      const answer = answers[channel as keyof Requests] as ((...args: unknown[]) => unknown) | undefined
      if (!answer) throw new Error(`Error invoking remote method '${channel}': Error: no answer`)
      return answer(...args)
    },
    listen(channel, listener) {
      const ofChannel = listeners.get(channel) ?? new Set()
      listeners.set(channel, ofChannel.add(listener))
      return () => ofChannel.delete(listener)
    },
    tell: (channel) => void asked.push(channel),
    pathForFile: (file) => `/picked/${file.name}`,
  })
  Object.assign(globalThis, { window: Object.assign(new EventTarget(), { ombrel }) })

  const toasts: ActionToastDetail[] = []
  const said: string[] = []
  window.addEventListener('ombrel-action-toast', (event) => {
    const { detail } = event as CustomEvent<ActionToastDetail>
    toasts.push(detail)
    said.push(detail.text)
  })

  return {
    /** The answers to requests. A test can change them at any time. */
    answers,
    /** The channels of all requests so far, oldest first. */
    asked,
    /** All toasts so far, oldest first. */
    toasts,
    /** The texts of all toasts so far, oldest first. */
    said,
    push<E extends EventName>(event: E, ...payload: PushedEvents[E]) {
      for (const listener of listeners.get(event) ?? []) listener(...payload)
    },
  }
}
