/*
 * Compares a request to the core with an echo from a bare Node socket, both sent from pages of the
 * same browser. The two use one timing loop, which `timeOf` writes as script text. Clock and loop
 * thus run inside the page, and the way from this process to the browser isn't counted.
 */
import { startBareNode } from './bare-node.ts'
import { type Figure, medians } from './figure.ts'
import type { Subject } from './subject.ts'

const ROUNDS = 9
const CALLS = 400

/** Measures a request that the core answers from memory. The yardstick is a socket that sends back each message. */
export async function measureRoundTrip(subject: Subject): Promise<Figure[]> {
  const node = await startBareNode({ echoes: true })
  const tab = await subject.browser.newTab()
  await tab.go(node.link)
  // Waits for the open socket, because sending while it still connects would throw. Each `echo`
  // replaces the handler of the one before, which works only as long as one message is under way
  // at a time.
  await tab.until(`new Promise((connected) => {
    const socket = new WebSocket(location.href.replace('http', 'ws'))
    socket.onopen = () => connected(true)
    globalThis.echo = () => new Promise((done) => {
      socket.onmessage = done
      socket.send('{"kind":"ask","call":1,"channel":"startup:status","args":[],"page":1}')
    })
  })`)

  const times = await medians(ROUNDS, {
    echo: () => tab.run(`(async () => { ${timeOf('echo()')} })()`),
    request: () => subject.run(timeOf('ombrel.startup.status()')),
  })
  await tab.close()
  node.end()
  return [
    {
      name: 'Round trip of a request over the bridge',
      value: times.request,
      unit: 'ms',
      yardstick: { name: 'echo of a bare socket', value: times.echo },
      limit: 2,
    },
  ]
}

/**
 * Returns the body of an async function, not a complete expression. `subject.run` wraps such a
 * body itself, while the script for `tab.run` has to bring its own function. The calls wait for
 * each other, so the result is the mean of 400 trips in a row.
 */
const timeOf = (call: string) => `
  const begin = performance.now()
  for (let count = 0; count < ${CALLS}; count++) await ${call}
  return (performance.now() - begin) / ${CALLS}`
