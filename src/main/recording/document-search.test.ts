import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import '../../testing/model-hub.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { getSemanticStatus } from '../search/meaning/index-status.ts'
import { closeVectorIndex, setSemanticEnabled } from '../search/meaning/vector-index.ts'
import { searchSessionDocs } from './document-search.ts'
import { attachDocs } from './documents.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

test('passages are also found by their meaning', async () => {
  const id = '2026-10-02/10-00-00_pets'
  const path = join(homedir(), 'pets.md')
  writeFileSync(path, '# One\nThe invoice is open.\n# Two\nThe cat sleeps.')
  storeMeeting(id)
  try {
    setSemanticEnabled(true)
    await attachDocs(id, [path])
    const found = async () => ({ hits: await searchSessionDocs(id, 'dog'), why: getSemanticStatus().error })
    await vi.waitFor(async () => expect(await found()).toMatchObject({ hits: [{}, {}] }))
    expect(await searchSessionDocs(id, 'dog')).toMatchObject([{ text: 'The cat sleeps.', score: 1 / 61 }, {}])
    expect(await searchSessionDocs(id, 'cat')).toMatchObject([{ text: 'The cat sleeps.', score: 2 / 61 }, {}])
  } finally {
    closeVectorIndex()
  }
})
