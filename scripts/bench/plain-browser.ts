// Controls a browser for measurements. The browser of the journeys can't be used for them: it reports every request and message
// to the test, which takes longer than the page itself.

import { type ChildProcess, spawn } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { tieToOmbrel } from '../../src/main/foundation/system/lifeline.ts'
import { inTime } from '../../src/shared/in-time.ts'
import { makeOwnFolder, removeOwnFolder } from '../../src/testing/own-folder.ts'
import { findBrowser } from '../browser.ts'

const LOOK_MS = 50
/** No step of a measurement takes nearly as long, even on a busy machine. */
const LIMIT_MS = 3 * 60_000

export interface PlainBrowser {
  tab: Tab
  newTab(): Promise<Tab>
  close(): Promise<void>
}

export interface Tab {
  go(url: string): Promise<void>
  /** Runs an expression in the page and returns its value. If that is a promise, waits for its result. */
  run<Value = void>(expression: string): Promise<Value>
  /**
   * Runs an expression again and again until its value is truthy, and returns that. Errors are ignored, since the page may be
   * loading. Throws when the value isn't truthy after three minutes.
   */
  until<Value>(expression: string): Promise<Value>
  /** Runs a script in every page and frame before their own scripts. Returns a function that stops this. */
  beforeEachPage(script: string): Promise<() => Promise<void>>
  resize(width: number, height: number): Promise<void>
  /** Makes the page behave as if its window had the focus. */
  focus(): Promise<void>
  close(): Promise<void>
}

export async function openPlainBrowser(): Promise<PlainBrowser> {
  const profile = makeOwnFolder('bench-browser')
  const browser = spawn(
    findBrowser()!,
    [
      '--headless',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      '--window-size=1440,900',
      // Without this cache, all pages use the same process, which has already started.
      '--disable-back-forward-cache',
      '--disable-field-trial-config',
      '--no-first-run',
      '--disable-extensions',
      '--disable-component-update',
      '--disable-background-networking',
      '--disable-renderer-backgrounding',
      '--disable-backgrounding-occluded-windows',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      'about:blank',
    ],
    { detached: true, env: { ...process.env, TMPDIR: profile } },
  )
  // A measurement that fails ends this process without closing the browser.
  const { release } = tieToOmbrel(browser.pid!)
  browser.once('exit', release)
  const address = await answered('the start', debuggingAddress(browser))
  const tabs: { type: string; webSocketDebuggerUrl: string }[] = await ask(`${address}/json/list`)
  return {
    tab: await openTab(tabs.find(({ type }) => type === 'page')!.webSocketDebuggerUrl),
    async newTab() {
      const { webSocketDebuggerUrl } = await ask(`${address}/json/new`, 'PUT')
      return openTab(webSocketDebuggerUrl)
    },
    async close() {
      const ended = new Promise((done) => browser.once('exit', done))
      browser.kill()
      await ended
      removeOwnFolder(profile)
    },
  }
}

/**
 * Waits for the browser, but not forever: it never answers a call whose page has gone away, nor one to open a page that the
 * server doesn't send.
 */
async function answered<Result>(call: string, answer: Promise<Result>): Promise<Result> {
  const given = await inTime(
    LIMIT_MS,
    answer.then((result) => ({ result })),
  )
  if (!given) throw new Error(`The browser gave no answer in three minutes to ${call}`)
  return given.result
}

async function ask(url: string, method = 'GET') {
  return (await fetch(url, { method })).json() as never
}

function debuggingAddress({ stderr }: ChildProcess): Promise<string> {
  return new Promise((found) => {
    let output = ''
    stderr!.on('data', (chunk) => {
      output += chunk
      const [, host] = /listening on ws:\/\/([^/]+)/.exec(output) ?? []
      if (host) found(`http://${host}`)
    })
  })
}

async function openTab(address: string): Promise<Tab> {
  const socket = new WebSocket(address)
  const answers = new Map<number, (answer: Answer) => void>()
  let calls = 0
  socket.onmessage = ({ data }) => {
    const answer: Answer = JSON.parse(data)
    answers.get(answer.id)?.(answer)
    answers.delete(answer.id)
  }
  await answered('a connection', new Promise((connected) => socket.addEventListener('open', connected)))

  async function send<Result>(method: string, params: object = {}): Promise<Result> {
    const id = ++calls
    socket.send(JSON.stringify({ id, method, params }))
    const answer = new Promise<Answer>((arrived) => answers.set(id, arrived))
    const { result, error } = await answered(`${method} ${JSON.stringify(params)}`, answer)
    if (error) throw new Error(`${method}: ${error.message}`)
    return result as Result
  }

  async function run<Value>(expression: string): Promise<Value> {
    const { result, exceptionDetails } = await send<Evaluation>('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails
      throw new Error(exception?.description ?? text)
    }
    return result.value as Value
  }

  return {
    run,
    go: (url) => send('Page.navigate', { url }),
    async until<Value>(expression: string) {
      const end = Date.now() + LIMIT_MS
      while (Date.now() < end) {
        const value = await run<Value>(expression).catch(() => null)
        if (value) return value
        await wait(LOOK_MS)
      }
      throw new Error(`This didn't come true in three minutes: ${expression}`)
    },
    async beforeEachPage(source) {
      await send('Page.enable')
      const { identifier } = await send<{ identifier: string }>('Page.addScriptToEvaluateOnNewDocument', {
        source,
      })
      return async () => {
        await send('Page.removeScriptToEvaluateOnNewDocument', { identifier })
        await send('Page.disable')
      }
    },
    resize: (width, height) =>
      send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false }),
    focus: () => send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    close: () => send('Page.close'),
  }
}

interface Answer {
  id: number
  result?: unknown
  error?: { message: string }
}

interface Evaluation {
  result: { value?: unknown }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}
