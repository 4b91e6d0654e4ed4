import { readFile } from 'node:fs/promises'
import { number, onlyText, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'

/** Which process the local service is and where it listens, as it wrote at its latest start. */
interface WrittenEndpoint {
  pid: number
  /** Epoch milliseconds, not a number when unknown. */
  startedAt: number
  /** The address of its tools, empty when there is none; requests of other kinds go to the same origin. */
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
    // The parser's own message quotes the text around the fault, which may be the token.
    throw new SyntaxError('endpoint file is not valid JSON')
  }
}
