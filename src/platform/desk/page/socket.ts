// The connection between the desk's page and the core. Reports that are sent too early wait until it is open.

import { MESSAGE_BYTES, type Report } from '../server/wire.ts'
import { key, withKey } from './key.ts'
import { returnToDesk } from './return-to-desk.ts'

export type Loss = 'quit' | 'restart' | 'taken over' | 'lost'

const TAKEN_OVER = 4001

export interface Socket {
  /** Sends a report. Throws an error if it is too large, since the core would then close the connection. */
  report(report: Report): void
}

export function connect(receive: (text: string) => void, lost: (loss: Loss) => void): Socket {
  const socket = new WebSocket(`ws://${location.host}${withKey('/socket')}`)
  const waiting: string[] = []

  socket.onopen = () => {
    for (const text of waiting.splice(0)) socket.send(text)
  }
  socket.onmessage = ({ data }) => receive(data)
  socket.onclose = ({ code, reason }) => {
    if (code === TAKEN_OVER) return lost('taken over')
    // The next start will have a new key, so this page can't connect again.
    if (reason === 'quit') return lost('quit')
    const [, nextKey] = /^restart (.+)$/.exec(reason) ?? []
    lost(nextKey ? 'restart' : 'lost')
    void returnToDesk(nextKey ?? key, lost)
  }

  return {
    report(report) {
      const text = JSON.stringify(report)
      if (isTooLarge(text)) throw new Error('This is too large to be handed over — 32 MB is the most.')
      if (socket.readyState === WebSocket.CONNECTING) waiting.push(text)
      if (socket.readyState === WebSocket.OPEN) socket.send(text)
    },
  }
}

/** A character takes at most three bytes, so only long texts have to be measured. */
function isTooLarge(text: string): boolean {
  return text.length * 3 > MESSAGE_BYTES && new Blob([text]).size > MESSAGE_BYTES
}
