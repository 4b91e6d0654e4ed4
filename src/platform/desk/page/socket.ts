// The connection between the desk's page and the core. Reports that are sent too early wait until it is open.

import { MESSAGE_BYTES, type Report } from '../wire.ts'
import { key, withKey } from './key.ts'

export type Loss = 'quit' | 'restart' | 'taken over' | 'lost'

const TAKEN_OVER = 4001

export interface Socket {
  /** Sends a report. Throws an error if it is too large, since the core would then close the connection. */
  report(report: Report): void
}

/** `lost` also gets what the user should know after a quit, if there is anything. */
export function connect(
  receive: (text: string) => void,
  lost: (loss: Loss, goesOn?: string) => void,
): Socket {
  const socket = new WebSocket(`ws://${location.host}${withKey('/socket')}`)
  const waiting: string[] = []

  socket.onopen = () => {
    for (const text of waiting.splice(0)) socket.send(text)
  }
  socket.onmessage = ({ data }) => receive(data)
  socket.onclose = ({ code, reason }) => {
    if (code === TAKEN_OVER) return lost('taken over')
    // The next start will have a new key, so this page can't connect again.
    const [isQuit, goesOn] = /^quit ?(.*)$/.exec(reason) ?? []
    if (isQuit) return lost('quit', goesOn)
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

const RETRY_MS = 500
const PROOF = { name: 'HMAC', hash: 'SHA-256' }

interface Answer {
  proof: ArrayBuffer
  /** The desk is shown in another tab. */
  isTaken: boolean
}

/**
 * Reloads the page as soon as the core answers again, unless another tab was faster. Meanwhile, another program may have taken the
 * port. It must not get the key or what the browser stores for this address, so whoever answers has to prove first that they know
 * the key.
 */
async function returnToDesk(key: string, lost: (loss: Loss) => void): Promise<void> {
  const question = crypto.randomUUID()
  let answer: Answer | null = null
  while (!answer) {
    await new Promise((later) => setTimeout(later, RETRY_MS))
    answer = await ask(question)
  }
  if (!(await isProof(answer.proof, question, key))) lost('quit')
  else if (answer.isTaken) lost('taken over')
  else location.replace(`/?key=${key}`)
}

async function ask(question: string): Promise<Answer | null> {
  try {
    const answer = await fetch(`/proof?for=${question}`)
    return { proof: await answer.arrayBuffer(), isTaken: answer.status === 409 }
  } catch {
    // Nothing answers yet.
    return null
  }
}

async function isProof(proof: ArrayBuffer, question: string, key: string): Promise<boolean> {
  const bytes = (text: string) => new TextEncoder().encode(text)
  const secret = await crypto.subtle.importKey('raw', bytes(key), PROOF, false, ['verify'])
  return crypto.subtle.verify('HMAC', secret, proof, bytes(question))
}
