/*
 * Runs the import against a fake core that offers three files, refuses one of them and fails to
 * store any memory. The tests then compare what the user was told and which calls reached the
 * core. The module is loaded afresh before each test, after the fake is installed, so no state
 * carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let importFiles: typeof import('./import-files.ts').importFiles
const remembered: string[] = []

beforeEach(async () => {
  vi.resetModules()
  remembered.length = 0
  core = installFakeCore({
    'dialog:pickFiles': () => ['/a/cv.pdf', '/a/broken.pdf', '/a/bio.md'],
    'wiki:ingest': ({ source, wiki }) => {
      const path = source.kind === 'file' ? source.path : ''
      if (path.includes('broken')) throw new Error("That file can't be read.")
      // For `/a/cv.pdf` this gives the path `raw/doc/cv.pdf` and the title `cv.pdf`.
      return { wiki, relPath: `raw/doc${path.slice(2)}`, title: path.slice(3) } as never
    },
    'bot:memoryRemember': (text) => {
      remembered.push(text)
      throw new Error('no model')
    },
  })
  importFiles = (await import('./import-files.ts')).importFiles
})

test('when one of several files fails, the others are added and the user is told which one failed', async () => {
  await importFiles()
  expect(core.said).toEqual([
    "2 added to Knowledge — Ombrel reads them when it answers. broken.pdf: That file can't be read.",
  ])
  // Index 1 is the third file, since the broken one fails before its memory is requested.
  expect(remembered[1]).toBe(
    'I imported a document about myself, "bio.md", now in Knowledge at raw/doc/bio.md; consult it for questions about me.',
  )
})

test('a double click opens only one file picker, and nothing is said when no file is chosen', async () => {
  core.answers['dialog:pickFiles'] = () => []
  await Promise.all([importFiles(), importFiles()])
  expect(core.asked).toEqual(['dialog:pickFiles'])
  expect(core.said).toEqual([])
})
