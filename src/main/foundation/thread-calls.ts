// Lets the core call functions that run in a worker thread, and wait for their results.

import { parentPort, type Worker } from 'node:worker_threads'

type Functions<Called> = { [Name in keyof Called]: (...given: never[]) => unknown }

interface Call {
  id: number
  name: string
  given: unknown[]
}

/** A copied error has no fields of its own, such as the `code` that says that the disk is full. They come as `facts`. */
type Reply = { id: number; value: unknown } | { id: number; error: unknown; facts: object }
type Report = { report: unknown }
const SIGN_OF_LIFE = 'alive'

/** How often a thread shows that it still works, and after how many such times without a message it counts as hanging. */
const SIGN_MS = 10_000
const MOST_SILENT = 6

/**
 * Must be called in the thread. Runs the functions that the core calls. Each call begins as soon as it arrives, even while an
 * earlier one waits for something. `failed` gets each error before the core does.
 */
export function answerCalls<Called extends Functions<Called>>(
  functions: Called,
  failed: (error: unknown) => void = () => {},
): void {
  const port = parentPort!
  let running = 0
  let signs: NodeJS.Timeout | undefined
  port.on('message', async ({ id, name, given }: Call) => {
    if (running++ === 0) signs = setInterval(showLife, SIGN_MS)
    let reply: Reply
    try {
      reply = { id, value: await functions[name as keyof Called](...(given as never[])) }
    } catch (error) {
      failed(error)
      const { code, syscall, path } = error as NodeJS.ErrnoException
      // The code of other errors is a number that can't be changed.
      reply = { id, error, facts: typeof code === 'string' ? { code, syscall, path } : {} }
    }
    if (--running === 0) clearInterval(signs)
    port.postMessage(reply)
  })
}

/**
 * Must be called in the thread. Tells the core that the thread isn't hanging. Only needed in synchronous work that can take minutes,
 * and cheap enough to be called for each of many small steps.
 */
export function showLife(): void {
  if (performance.now() - lastSignAt < MOST_OFTEN_MS) return
  lastSignAt = performance.now()
  parentPort?.postMessage(SIGN_OF_LIFE)
}

const MOST_OFTEN_MS = 1000
let lastSignAt = Number.NEGATIVE_INFINITY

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

/**
 * `reported` gets what the thread passes to `reportToCore`. A thread that hangs is ended, so that nobody waits for it forever.
 */
export function callThread<Called extends Functions<Called>>(
  worker: Worker,
  reported: (report: never) => void = () => {},
): CalledThread<Called> {
  const waiting = new Map<number, PromiseWithResolvers<never>>()
  let lastId = 0
  let endedFor: Error | null = null
  /** Counted in steps, since a single long timer would also run out while the computer sleeps or the core is busy. */
  let silentSteps = 0
  let watch: NodeJS.Timeout | undefined
  worker.unref()

  function watchSilence(): void {
    silentSteps = 0
    watch = setInterval(() => {
      if (++silentSteps > MOST_SILENT) close(new Error('The thread hangs.'))
    }, SIGN_MS).unref()
  }

  function close(reason = new Error('The thread is closed.')): void {
    if (endedFor) return
    endedFor = reason
    clearInterval(watch)
    for (const { reject } of waiting.values()) reject(reason)
    waiting.clear()
    void worker.terminate()
  }

  worker.on('message', (reply: Reply | Report | typeof SIGN_OF_LIFE) => {
    silentSteps = 0
    if (reply === SIGN_OF_LIFE) return
    if ('report' in reply) return reported(reply.report as never)
    const call = waiting.get(reply.id)
    waiting.delete(reply.id)
    if (waiting.size === 0) {
      worker.unref()
      clearInterval(watch)
    }
    if ('error' in reply) call?.reject(Object.assign(reply.error as object, reply.facts))
    else call?.resolve(reply.value as never)
  })
  worker.on('error', (error) => close(error as Error))
  worker.on('exit', (code) => close(new Error(`The thread has ended (${code}).`)))

  return {
    call(name, ...given) {
      if (endedFor) return Promise.reject(endedFor)
      const call = Promise.withResolvers<never>()
      const id = ++lastId
      if (waiting.size === 0) watchSilence()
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
