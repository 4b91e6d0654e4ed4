import { readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { attachDocs } from './documents.ts'

useFreshHome()
useLocalPrograms()

test('documents are copied, and their text stands in one file for the minutes', async () => {
  const id = '2026-10-02/10-00-00_pilot'
  const folder = join(homedir(), '.ombrel/data/note-taking', id)
  storeMeeting(id)
  const file = (name: string, content: string) => {
    writeFileSync(join(homedir(), name), content)
    return join(homedir(), name)
  }
  const converted = JSON.stringify({ markdown: '# Offer\n\n40 seats' })
  answer(
    'POST /mcp',
    { body: { result: { content: [{ type: 'text', text: converted }] } } },
    { body: { error: { message: 'no such skill' } } },
  )

  await attachDocs(id, [
    file('long.md', 'x'.repeat(9000)),
    join(homedir(), 'gone.txt'),
    file('offer.pdf', '%PDF'),
    file('plan.pptx', 'PK'),
  ])

  expect(readFileSync(join(folder, 'context.md'), 'utf8')).toBe(
    `# Provided documents\n\n## long.md\n\n${'x'.repeat(8000)}\n\n## offer.pdf\n\n# Offer\n\n40 seats\n\n## plan.pptx\n\n_(binary document attached for reference)_\n`,
  )
  expect(readFileSync(join(folder, 'context/plan.pptx'), 'utf8')).toBe('PK')
})
