import { createInterface } from 'node:readline'
import { readEndpoint } from './endpoint.ts'

/** Connects the program that has started this one to the running local service, through standard input and output. */
export async function bridgeStdio(): Promise<void> {
  for await (const line of createInterface({ input: process.stdin })) {
    if (line.trim()) forward(line)
  }
}

async function forward(line: string): Promise<void> {
  const reply = await ask(line).catch(() => {
    const { id } = JSON.parse(line) as { id?: number }
    const message = "Ombrel's background service isn't running. Open the Ombrel app, then try again."
    return id === undefined ? '' : JSON.stringify({ jsonrpc: '2.0', id, error: { code: -32000, message } })
  })
  if (reply) process.stdout.write(`${reply}\n`)
}

async function ask(body: string): Promise<string> {
  const { http } = readEndpoint()!
  const headers = { Authorization: `Bearer ${http.token}`, 'Content-Type': 'application/json' }
  return (await fetch(http.url, { method: 'POST', headers, body })).text()
}
