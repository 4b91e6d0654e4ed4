/*
 * Sends raw messages to a running server to see which `Host` headers get an answer, then starts
 * more servers to see how a port is chosen. The tests share one listener, which is closed after
 * the last of them.
 */
import { createConnection } from 'node:net'
import { afterAll, expect, test, vi } from 'vitest'
import { listenOnLoopback } from './loopback.ts'

const answered = vi.fn()
const listener = await listenOnLoopback((_request, response) => {
  answered()
  response.end('answer')
}, answered)
afterAll(listener.close)

/** Sends a message as it is, even one that no ordinary client would send, and returns the first line of the reply. */
function send(message: string): Promise<string> {
  return new Promise((done) => {
    let reply = ''
    const client = createConnection(listener.port, '127.0.0.1', () => client.write(message))
    client.on('data', (data) => {
      reply += data
    })
    // Without a listener, an error would be thrown. `close` follows it and settles the promise.
    client.on('error', () => {})
    client.on('close', () => done(reply.split('\r\n')[0]!))
  })
}

test.each([
  ['its own address', 'GET / HTTP/1.1\r\nHost: 127.0.0.1:80\r\nConnection: close\r\n\r\n', 200],
  ['the name of this machine', 'GET / HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n', 200],
  ['the name of a web site', 'GET / HTTP/1.1\r\nHost: evil.example\r\nConnection: close\r\n\r\n', 403],
  ['a longer name', 'GET / HTTP/1.1\r\nHost: localhost.evil.example\r\nConnection: close\r\n\r\n', 403],
  ['no name', 'GET / HTTP/1.1\r\nConnection: close\r\n\r\n', 403],
  ['no name, in the old protocol', 'GET / HTTP/1.0\r\n\r\n', 403],
  ['a damaged message', 'GET\0 /\r\n\r\n', 400],
  ['an endless message', `GET / HTTP/1.1\r\nHost: localhost\r\nX: ${'x'.repeat(20_000)}`, 431],
])('only a request for this machine is answered, not one with %s', async (_, message, status) => {
  answered.mockClear()
  expect(await send(message)).toContain(`HTTP/1.1 ${status} `)
  // Node itself turns away the damaged and the endless message, so `answer` isn't called for them
  // either.
  expect(answered).toHaveBeenCalledTimes(status === 200 ? 1 : 0)
})

test('the first wished port that is free is used, or any other when all are taken', async () => {
  const listen = (...ports: number[]) => listenOnLoopback(answered, answered, { ports })
  // Starting and closing a server yields the number of a port that was free a moment ago.
  const freed = await listen()
  freed.close()
  // The shared listener holds the first port, so that attempt fails and the next one is tried.
  const second = await listen(listener.port, freed.port)
  // Both ports are taken, which leaves the choice to the system.
  const third = await listen(listener.port, second.port)
  expect(second.port).toBe(freed.port)
  expect([listener.port, second.port]).not.toContain(third.port)
  second.close()
  third.close()
})
