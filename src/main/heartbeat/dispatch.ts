import { isOutboxEmpty, takeMessage } from '../chat/outbox.ts'
import { postUnasked } from '../turns/background/post-unasked.ts'
import { gatesNow } from './gates.ts'

/** Says what waits in the outbox, if this is a good moment. */
export async function sayWaiting(): Promise<void> {
  if (isOutboxEmpty()) return
  const message = takeMessage(await gatesNow())
  if (message) await postUnasked(message)
}
