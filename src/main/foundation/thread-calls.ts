// Lets the core call functions that run in a worker thread, and wait for their results.

import { parentPort, type Worker } from 'node:worker_threads'

type Functions<Called> = { [Name in keyof Called]: (...given: never[]) => unknown }

interface Call {
  id: number
  name: string
  given: unknown[]
}

type Reply = { id: number; value: unknown } | { id: number; error: unknown }

/**
 * To be called in the thread. Runs the calls of the core one after the other. `failed` gets each error before the core
 * does.
 */
export function answerCalls<Called extends Functions<Called>>(
  functions: Called,
  failed: (error: unknown) => void,
): void {
  const port = parentPort!
  port.on('message', ({ id, name, given }: Call) => {
    let reply: Reply
    try {
      reply = { id, value: functions[name as keyof Called](...(given as never[])) }
    } catch (error) {
      failed(error)
      reply = { id, error }
    }
    port.postMessage(reply)
  })
}

/** A worker thread whose functions the core can call. */
export interface CalledThread<Called extends Functions<Called>> {
  call<Name extends keyof Called & string>(
    name: Name,
    ...given: Parameters<Called[Name]>
  ): Promise<ReturnType<Called[Name]>>
  /** Returns whether the thread has ended, for whatever reason. */
  hasEnded(): boolean
  /** Ends the thread. Calls that still wait for their result are rejected with `reason`. */
  close(reason?: Error): void
}

export function callThread<Called extends Functions<Called>>(worker: Worker): CalledThread<Called> {
  const waiting = new Map<number, PromiseWithResolvers<never>>()
  let lastId = 0
  let endedFor: Error | null = null
  worker.unref()

  function close(reason = new Error('The thread is closed.')): void {
    if (endedFor) return
    endedFor = reason
    for (const { reject } of waiting.values()) reject(reason)
    waiting.clear()
    void worker.terminate()
  }

  worker.on('message', (reply: Reply) => {
    const call = waiting.get(reply.id)
    waiting.delete(reply.id)
    if (waiting.size === 0) worker.unref()
    if ('error' in reply) call?.reject(reply.error)
    else call?.resolve(reply.value as never)
  })
  worker.on('error', (error) => close(error as Error))
  worker.on('exit', (code) => close(new Error(`The thread has ended (${code}).`)))

  return {
    call(name, ...given) {
      if (endedFor) return Promise.reject(endedFor)
      const call = Promise.withResolvers<never>()
      const id = ++lastId
      waiting.set(id, call)
      // Keeps the process alive while a call waits for its result.
      worker.ref()
      worker.postMessage({ id, name, given } satisfies Call)
      return call.promise
    },
    hasEnded: () => endedFor !== null,
    close,
  }
}
