// Starts what the core is compared with: a Node process that only serves an empty page, and that can send back what it receives
// on a socket.

import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..', '..')

const EMPTY_PAGE = `<!doctype html><nav><button onclick="ariaCurrent = 'page'">Here</button></nav>`

const SERVER = `
  const server = require('node:http').createServer((request, response) => {
    response.setHeader('Content-Type', 'text/html')
    response.end(${JSON.stringify(EMPTY_PAGE)})
  })
  server.listen(0, '127.0.0.1', () => console.log('http://127.0.0.1:' + server.address().port))
`
const ECHO = `
  new (require('ws').WebSocketServer)({ server }).on('connection', (socket) => {
    socket.on('message', (message) => socket.send(String(message)))
  })
`

export interface BareNode {
  link: string
  pid: number
  end(): void
}

export async function startBareNode({ echoes = false } = {}): Promise<BareNode> {
  const node = spawn(process.execPath, ['--eval', echoes ? SERVER + ECHO : SERVER], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  return { link: await firstLine(node), pid: node.pid!, end: () => node.kill() }
}

function firstLine({ stdout }: ChildProcess): Promise<string> {
  return new Promise((resolve) => stdout!.once('data', (output) => resolve(String(output).trim())))
}
