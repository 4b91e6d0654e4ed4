// Lets both ends of a connection call functions of the other. Values are copied, as between the processes of Electron.

import type { Socket } from 'node:net'
import { deserialize, serialize } from 'node:v8'

/**
 * Parameters of type `never[]` let functions with any parameters fit; `unknown[]` would refuse
 * those with narrower ones.
 */
type Functions<Side> = { [Name in keyof Side]: (...args: never[]) => unknown }

export type Call<Side extends Functions<Side>> = <Name extends keyof Side>(
  name: Name,
  ...args: Parameters<Side[Name]>
) => Promise<Awaited<ReturnType<Side[Name]>>>

/** A call, or its result. */
type Message = { id: number; name: string; args: unknown[] } | { id: number; value?: unknown; error?: string }

interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

const LENGTH_BYTES = 4

export function converse<Theirs extends Functions<Theirs>, Ours extends Functions<Ours>>(
  socket: Socket,
  ours: Ours,
): Call<Theirs> {
  // The calls of this side that have no result yet, by id. Both sides count from 1, which can't
  // clash, since a message with a name is a call and one without is a result.
  const waiting = new Map<number, Waiting>()
  let lastId = 0
  let unread = Buffer.alloc(0)

  function send(message: Message): void {
    const text = serialize(message)
    const length = Buffer.alloc(LENGTH_BYTES)
    length.writeUInt32BE(text.length)
    if (!socket.destroyed) socket.write(Buffer.concat([length, text]))
  }

  async function answer(id: number, name: string, args: unknown[]): Promise<void> {
    try {
      // `send` is inside the `try`, so a result that can't be serialized also goes back as an
      // error.
      send({ id, value: await ours[name as keyof Ours](...(args as never[])) })
    } catch (error) {
      send({ id, error: error instanceof Error ? error.message : String(error) })
    }
  }

  function hear(message: Message): void {
    if ('name' in message) return void answer(message.id, message.name, message.args)
    const call = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error === undefined) call?.resolve(message.value)
    else call?.reject(new Error(message.error))
  }

  socket.on('data', (chunk) => {
    unread = Buffer.concat([unread, chunk])
    // A chunk can hold part of a message or several. For a message of 10 bytes, `end` is 14: with
    // 13 bytes the loop waits for more, with 20 it takes 14 and goes on with 6.
    while (unread.length >= LENGTH_BYTES) {
      const end = LENGTH_BYTES + unread.readUInt32BE()
      if (unread.length < end) return
      const message = deserialize(unread.subarray(LENGTH_BYTES, end))
      unread = unread.subarray(end)
      hear(message)
    }
  })
  // An error only means that the other side has ended. Calls that it hasn't answered are never answered.
  socket.on('error', () => {})

  return (name, ...args) => {
    const call = Promise.withResolvers<never>()
    // Stored before sending, so that the result finds its call.
    waiting.set(++lastId, call)
    send({ id: lastId, name: String(name), args })
    return call.promise
  }
}
