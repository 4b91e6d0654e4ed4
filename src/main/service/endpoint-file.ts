import { readFile } from 'node:fs/promises'
import { number, onlyText, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'

/** What the local service writes into its endpoint file at each start: its process, and where it listens. */
interface WrittenEndpoint {
  pid: number
  /** In epoch milliseconds; NaN when unknown. */
  startedAt: number
  /** The address of its tools; empty when there is none. Requests of other kinds go to the same origin. */
  url: string
  token: string
}

export async function readEndpointFile(): Promise<WrittenEndpoint> {
  const { pid, started_at, http } = parsed(await readFile(dataPath('daemon.endpoint.json'), 'utf8'))
  const { url, token } = record(http)
  return {
    pid: number(pid),
    startedAt: Date.parse(text(started_at)),
    url: onlyText(url) ?? '',
    token: onlyText(token) ?? '',
  }
}

function parsed(content: string): Record<string, unknown> {
  try {
    return record(JSON.parse(content))
  } catch {
    // The message of the JSON parser quotes the text around the fault, which may be the token.
    throw new SyntaxError('endpoint file is not valid JSON')
  }
}
