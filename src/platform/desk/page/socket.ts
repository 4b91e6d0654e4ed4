// The desk page's one connection with the core. Reports that come before it stands wait for it.

import type { Report } from '../wire.ts'
import { withKey } from './key.ts'

export type Loss = 'quit' | 'restart' | 'taken over' | 'lost'

const TAKEN_OVER = 4001
const RETRY_MS = 500

export interface Socket {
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
    const isEnding = reason === 'quit' || reason === 'restart'
    const loss = code === TAKEN_OVER ? 'taken over' : isEnding ? reason : 'lost'
    lost(loss)
    if (loss !== 'taken over') void returnWithCore(lost)
  }

  return {
    report(report) {
      const text = JSON.stringify(report)
      if (socket.readyState === WebSocket.CONNECTING) waiting.push(text)
      if (socket.readyState === WebSocket.OPEN) socket.send(text)
    },
  }
}

/** Loads the page anew as soon as the core answers again, unless another tab was faster. */
async function returnWithCore(lost: (loss: Loss) => void): Promise<void> {
  while (true) {
    await new Promise((later) => setTimeout(later, RETRY_MS))
    const answer = await fetch('/', { method: 'HEAD' }).catch(() => null)
    if (answer) return answer.status === 409 ? lost('taken over') : location.reload()
  }
}
