// Connects a page to the core again after the connection was lost. Meanwhile, another program may have taken the port. It must
// not get the key or what the browser stores for this address, so whoever answers has to prove first that they know the key.

import type { Loss } from './socket.ts'

const RETRY_MS = 500
const PROOF = { name: 'HMAC', hash: 'SHA-256' }

interface Answer {
  proof: ArrayBuffer
  /** The desk is shown in another tab. */
  isTaken: boolean
}

/** Reloads the page as soon as the core answers again, unless another tab was faster. */
export async function returnToDesk(key: string, lost: (loss: Loss) => void): Promise<void> {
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
