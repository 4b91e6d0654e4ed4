// Lets other programs of the user search the knowledge pages, through a server that only this computer can reach. They find its
// address and its token in the endpoint file, which only the user can read.

import { randomBytes } from 'node:crypto'
import { rmSync } from 'node:fs'
import { errMsg } from '../../shared/text.ts'
import { record } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { type LoopbackListener, listenOnLoopback } from '../foundation/network/loopback.ts'
import { readJson } from '../foundation/read-text.ts'
import { answerSearch, refuseHost, type SearchEndpoint } from './search-endpoint.ts'
import { searchWikiPages } from './wiki-search.ts'

const endpointFile = () => dataPath('app.endpoint.json')

let running: { listener: LoopbackListener; token: string } | null = null

/** Starts the server. A failure is only logged, since everything else works without the server. */
export async function startLocalSearch(search: SearchEndpoint['search'] = searchWikiPages): Promise<void> {
  const token = randomBytes(32).toString('hex')
  const failed = (error: unknown) => console.warn('[local-search]', errMsg(error))
  try {
    const listener = await listenOnLoopback(
      (request, response) => void answerSearch({ token, search }, request, response),
      failed,
      { refuse: refuseHost },
    )
    running = { listener, token }
    const endpoint = { v: 1, url: `http://127.0.0.1:${listener.port}`, token, pid: process.pid }
    writeFileAtomicSync(endpointFile(), JSON.stringify(endpoint), 0o600)
  } catch (error) {
    closeLocalSearch()
    console.warn('[local-search] not started:', errMsg(error))
  }
}

/** Removes the file and closes the server. Doesn't wait for anything, since the process may end right afterwards. */
export function closeLocalSearch(): void {
  if (!running) return
  // If another Ombrel has started in the meantime, the file now belongs to that one.
  if (record(readJson(endpointFile())).token === running.token) rmSync(endpointFile(), { force: true })
  running.listener.close()
  running = null
}
