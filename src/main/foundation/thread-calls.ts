// How the core calls the functions of a thread of its own, and waits for what they return.

import { parentPort, type Worker } from 'node:worker_threads'

type Functions<Called> = { [Name in keyof Called]: (...given: never[]) => unknown }

interface Call {
  id: number
  name: string
  given: unknown[]
}

type Reply = { id: number; value: unknown } | { id: number; error: unknown }

/** For the thread: runs one call after the other. `failed` hears of the errors before the caller does. */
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

/** The core's end of a thread that answers calls. */
export interface CalledThread<Called extends Functions<Called>> {
  call<Name extends keyof Called & string>(
    name: Name,
    ...given: Parameters<Called[Name]>
  ): Promise<ReturnType<Called[Name]>>
  /** Whether the thread is of no more use, for whatever reason. */
  hasEnded(): boolean
  /** Whoever still waits for an answer hears the reason. */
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
      // The process lasts as long as somebody waits.
      worker.ref()
      worker.postMessage({ id, name, given } satisfies Call)
      return call.promise
    },
    hasEnded: () => endedFor !== null,
    close,
  }
}
