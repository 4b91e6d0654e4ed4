// Lets the core call functions that run in a worker thread, and wait for their results.

import { parentPort, type Worker } from 'node:worker_threads'

type Functions<Called> = { [Name in keyof Called]: (...given: never[]) => unknown }

interface Call {
  id: number
  name: string
  given: unknown[]
}

type Reply = { id: number; value: unknown } | { id: number; error: unknown }
type Report = { report: unknown }

/**
 * Must be called in the thread. Runs the functions that the core calls. Each call begins as soon as it arrives, even while an
 * earlier one waits for something. `failed` gets each error before the core does.
 */
export function answerCalls<Called extends Functions<Called>>(
  functions: Called,
  failed: (error: unknown) => void = () => {},
): void {
  const port = parentPort!
  port.on('message', async ({ id, name, given }: Call) => {
    let reply: Reply
    try {
      reply = { id, value: await functions[name as keyof Called](...(given as never[])) }
    } catch (error) {
      failed(error)
      reply = { id, error }
    }
    port.postMessage(reply)
  })
}

/** Must be called in the thread. Tells the core something that isn't the result of a call, such as the progress. */
export function reportToCore(report: unknown): void {
  parentPort!.postMessage({ report } satisfies Report)
}

/** A worker thread whose functions the core can call. */
export interface CalledThread<Called extends Functions<Called>> {
  call<Name extends keyof Called & string>(
    name: Name,
    ...given: Parameters<Called[Name]>
  ): Promise<Awaited<ReturnType<Called[Name]>>>
  /** Returns whether the thread has ended, for whatever reason. */
  hasEnded(): boolean
  /** Ends the thread. Calls that still wait for their result are rejected with `reason`. */
  close(reason?: Error): void
}

/** `reported` gets what the thread passes to `reportToCore`. */
export function callThread<Called extends Functions<Called>>(
  worker: Worker,
  reported: (report: never) => void = () => {},
): CalledThread<Called> {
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

  worker.on('message', (reply: Reply | Report) => {
    if ('report' in reply) return reported(reply.report as never)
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
