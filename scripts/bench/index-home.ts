// Adds to a home folder what Ombrel would make from its files over the years: the pages of the meetings, the
// model for the search by meaning, and the vectors of all pages. The vectors are random, since a model would need hours.
// make-used-home.ts starts this script, and names the home folder that it is making.

import { utimesSync } from 'node:fs'
import { listWikiPages } from '../../src/main/knowledge/page-list.ts'
import { resolveWikiPath } from '../../src/main/knowledge/wikis.ts'
import { createMeetingPage, pagesOfMeeting } from '../../src/main/meetings/meeting-page.ts'
import { listMeetings } from '../../src/main/meetings/meeting-store.ts'
import { startEmbedder } from '../../src/main/search/meaning/embedder.ts'
import { MODEL_E5 } from '../../src/main/search/meaning/embedding-models.ts'
import { indexPages } from '../../src/main/search/meaning/index-pages.ts'
import { openVectorStore } from '../../src/main/search/meaning/vector-store.ts'
import { createDesk } from '../../src/platform/desk/desk.ts'
import { useDesktop } from '../../src/platform/desktop.ts'
import { HUB_PORT, startModelHub } from '../../stand-ins/model-hub.ts'

const [, , home] = process.argv
if (!home) throw new Error('make-used-home.ts starts this script.')
process.env.HOME = home
useDesktop(createDesk())
await fetchModel()
for (const { id, endedAt } of await listMeetings()) {
  await createMeetingPage(id)
  const time = Math.floor(Date.parse(endedAt!) / 1000)
  for (const { wiki, relPath } of pagesOfMeeting(id)) utimesSync(resolveWikiPath(wiki, relPath), time, time)
}

const pages = await listWikiPages()
const { dims } = MODEL_E5
/** Each part of these numbers is used as a vector. All vectors have about the length 1. */
const numbers = Float32Array.from({ length: 1_000_000 }, () => (Math.random() - 0.5) * Math.sqrt(12 / dims))
const randomVector = () => {
  const start = Math.floor(Math.random() * (numbers.length - dims))
  return numbers.subarray(start, start + dims)
}
const store = await openVectorStore(MODEL_E5)
await indexPages(store, pages, { embed: async () => randomVector() })
store.close()

/**
 * Downloads the model from a stand-in for the hub. If that can't be started, another Ombrel on this computer is already running
 * one.
 */
async function fetchModel(): Promise<void> {
  const hub = await startModelHub({ port: HUB_PORT }).catch(() => null)
  const embedder = startEmbedder(MODEL_E5, { downloading() {}, ended() {} })
  await embedder.embed('Harborline')
  embedder.end(new Error('The model is here.'))
  await hub?.close()
}
