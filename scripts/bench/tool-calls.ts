/*
 * Calls the same tool through the core's connections and through the client of the protocol's SDK,
 * once with a server started by a command and once with one reached by an address. `compare`
 * registers the server and lets both sides connect, make their calls and disconnect in every
 * round. Connecting comes before the clock starts, so the figures are about calls alone.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { addServer } from '../../src/main/connections/manage-servers.ts'
import {
  callServerTool,
  closeAllMcp,
  connectTo,
  disconnect,
} from '../../src/main/connections/server-connections.ts'
import { OFFICE_COMMAND, startToolServers } from '../../stand-ins/tool-servers.ts'
import { type Figure, medians, timeOf } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'

const CALLS = 300
const TOOL = 'list_rooms'

/** Measures a call of a tool server's tool. The yardstick is the protocol's own client with the same server. */
export function measureToolCalls(): Promise<Figure[]> {
  return inFreshHome(async () => {
    const office = await startToolServers()
    // The core logs each of the many connections.
    const { log } = console
    // This silences the whole process, so `finally` has to put the function back even when a
    // comparison fails.
    console.log = () => {}
    const url = `${office.url}/mcp`
    // These are functions because a transport serves one connection only, and `theirs` opens a new
    // one in each round.
    const byCommand = () => new StdioClientTransport({ command: OFFICE_COMMAND, stderr: 'ignore' })
    const byAddress = () => new StreamableHTTPClientTransport(new URL(url))
    try {
      // The second comparison starts when the first is done, so they don't slow each other down.
      return [
        await compare('a command', { command: OFFICE_COMMAND }, byCommand),
        await compare('an address', { url }, byAddress),
      ]
    } finally {
      console.log = log
      closeAllMcp()
      await office.close()
    }
  })
}

async function compare(kind: string, server: object, newTransport: () => Transport): Promise<Figure> {
  const { id } = addServer({ name: kind, ...server })
  // A new connection in each round: how fast two programs talk also depends on the processors on which they happen to run.
  const times = await medians(15, {
    async ours() {
      // Connects ahead of the measurement, so that starting or reaching the server isn't part of
      // it.
      await connectTo(id)
      // Asks `connectTo` again for each call, so what that costs is part of our time.
      const time = await timeFor(async () => callServerTool(await connectTo(id), TOOL, {}))
      await disconnect(id)
      return time
    },
    async theirs() {
      const client = new Client({ name: 'bench', version: '1' })
      await client.connect(newTransport())
      const time = await timeFor(() => client.callTool({ name: TOOL }))
      await client.close()
      return time
    },
  })
  return {
    name: `Call of a tool server with ${kind}`,
    value: times.ours,
    unit: 'ms',
    yardstick: { name: "the protocol's own client", value: times.theirs },
    limit: 1.2,
  }
}

/**
 * Makes the calls one after the other and returns the mean: 150 ms for all 300 would be 0.5 ms.
 */
async function timeFor(call: () => Promise<unknown>): Promise<number> {
  const all = timeOf(async () => {
    for (let count = 0; count < CALLS; count++) await call()
  })
  return (await all()) / CALLS
}
