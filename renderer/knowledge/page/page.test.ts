import { beforeEach, expect, test, vi } from 'vitest'
import type { PagePlace, WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'

const page = (name: string): WikiPageMeta => ({
  wiki: 'work',
  section: 'wiki',
  relPath: `wiki/${name}.md`,
  title: name,
  mtime: 1,
})
const PLAN = page('Plan')
const OTHER = page('Other')

let files: Map<string, string>
let core: ReturnType<typeof installFakeCore>
let state: typeof import('./page-state.ts')
let body: typeof import('./body-edits.ts')
let head: typeof import('./head-edits.ts')
let drafts: typeof import('../drafts.ts')
let mentions: typeof import('./link-mentions.ts')

const fileOf = ({ relPath }: PagePlace) => files.get(relPath)!

beforeEach(async () => {
  installFakeStorage()
  files = new Map([
    [PLAN.relPath, '---\ntags: [a]\nowner: Ann\n---\n\none\n\ntwo\n\nthree\n'],
    [OTHER.relPath, 'Other text\n'],
  ])
  core = installFakeCore({
    'wiki:read': (place) => ({ content: fileOf(place) }),
    'wiki:writeBody': ({ relPath, body: text }) => {
      const front = /^---\n.*?\n---\n/s.exec(files.get(relPath)!)?.[0] ?? ''
      files.set(relPath, `${front}${text.trimEnd()}\n`)
    },
    'wiki:backlinks': () => [],
    'wiki:unlinkedMentions': () => [],
    'wiki:list': () => [PLAN, OTHER].filter(({ relPath }) => files.has(relPath)),
  })
  await loadWindow()
})

async function loadWindow() {
  vi.resetModules()
  state = await import('./page-state.ts')
  body = await import('./body-edits.ts')
  head = await import('./head-edits.ts')
  drafts = await import('../drafts.ts')
  mentions = await import('./link-mentions.ts')
}

const open = () => state.useOpenPage.getState()
const shownTags = () => state.headOf(open())!.tags

async function show(shown: WikiPageMeta) {
  state.showPage(shown)
  await vi.waitFor(() => expect(open().text).toBe(fileOf(shown)))
}

async function write(text: string) {
  body.editBody()
  body.typeBody(open().draft!.text.replace('two', text))
}

test('ignores a late answer for the last page, and shows a page that was read before at once', async () => {
  const late = Promise.withResolvers<{ content: string }>()
  core.answers['wiki:read'] = (place) => (place.relPath === PLAN.relPath ? late.promise : { content: 'b' })
  state.showPage(PLAN)
  state.showPage(OTHER)
  await vi.waitFor(() => expect(open().text).toBe('b'))
  late.resolve({ content: 'a' })
  await new Promise((resolve) => setTimeout(resolve))
  expect(open()).toMatchObject({ page: OTHER, text: 'b' })
  state.showPage(PLAN)
  expect(open().text).toBe('a')
})

test('keeps typed text until the user returns to the page, also in a new window', async () => {
  await show(PLAN)
  await write('two, mine')
  state.showPage(OTHER)
  expect(open().draft).toBeNull()
  state.showPage(PLAN)
  expect(open().draft?.text).toContain('two, mine')

  await loadWindow()
  state.showPage(PLAN)
  expect(open().draft?.text).toContain('two, mine')
  await body.saveBody()
  expect(fileOf(PLAN)).toBe('---\ntags: [a]\nowner: Ann\n---\n\none\n\ntwo, mine\n\nthree\n')
  expect(open()).toMatchObject({ draft: null, saveState: 'idle', text: fileOf(PLAN) })
  expect(drafts.draftOf(PLAN)).toBeNull()
  expect(core.said).toEqual([])
})

test('merges typed text with what another program has written in the meantime', async () => {
  await show(PLAN)
  await write('two, mine')
  files.set(PLAN.relPath, '---\ntags: [b]\n---\n\none, theirs\n\ntwo\n\nthree\nfour\n')
  await body.saveBody()
  expect(fileOf(PLAN)).toBe('---\ntags: [b]\n---\n\none, theirs\n\ntwo, mine\n\nthree\nfour\n')
  expect(core.said).toEqual(['This page had changed meanwhile. It has both changes now.'])
})

test('keeps text in the editor that could not be saved, or was typed while the rest was being saved', async () => {
  await show(PLAN)
  await write('two, mine')
  const { 'wiki:writeBody': writeBody } = core.answers
  delete core.answers['wiki:writeBody']
  await body.saveBody()
  expect(open()).toMatchObject({ saveState: 'failed', draft: { text: expect.stringContaining('two, mine') } })

  const saving = body.saveBody()
  state.showPage(OTHER)
  await saving
  expect(core.said).toEqual(["Couldn't save “Plan”. Your text is kept in its editor."])
  expect(open().saveState).toBe('idle')

  core.answers['wiki:writeBody'] = writeBody
  state.showPage(PLAN)
  const next = body.saveBody()
  body.typeBody(`${open().draft!.text}four\n`)
  await next
  expect(fileOf(PLAN)).toMatch(/two, mine\n\nthree\n$/)
  expect(open().draft?.text).toMatch(/three\nfour\n$/)
  await body.saveBody()
  expect(fileOf(PLAN)).toMatch(/two, mine\n\nthree\nfour\n$/)
  expect(core.said).toHaveLength(1)
})

test('makes a new page of text that was typed into a page that is deleted by now', async () => {
  await show(PLAN)
  await write('two, mine')
  files.delete(PLAN.relPath)
  core.answers['wiki:newPage'] = () => {
    files.set('wiki/plan-2.md', '')
    return 'wiki/plan-2.md'
  }
  await body.saveBody()
  expect(files.get('wiki/plan-2.md')).toBe('one\n\ntwo, mine\n\nthree\n')
  expect(drafts.draftOf(PLAN)).toBeNull()
  expect(core.said).toEqual(['This page had been deleted meanwhile. Your text is a new one now.'])
})

test('saves text in the page that it was typed into, also when another program has renamed the file by now', async () => {
  await show(PLAN)
  await write('two, mine')
  const renamed = {
    ...PLAN,
    relPath: 'wiki/Plan 2027.md',
    movedFrom: { wiki: 'work', relPath: PLAN.relPath },
  }
  files.set(renamed.relPath, fileOf(PLAN))
  files.delete(PLAN.relPath)
  core.answers['wiki:list'] = () => [renamed, OTHER]
  await body.saveBody()
  expect(fileOf(renamed)).toBe('---\ntags: [a]\nowner: Ann\n---\n\none\n\ntwo, mine\n\nthree\n')
  expect(open()).toMatchObject({ page: renamed, draft: null, saveState: 'idle' })
  expect(core.said).toEqual([])
})

test('brings back a cancelled edit, and merges it with a new one', async () => {
  await show(PLAN)
  body.editBody()
  body.cancelBody()
  expect(core.toasts).toEqual([])
  await write('two, mine')
  body.cancelBody()
  expect(open().draft).toBeNull()
  const bringBack = core.toasts.at(-1)!.action!.run
  bringBack()
  expect(open().draft?.text).toContain('two, mine')
  body.cancelBody()
  body.editBody()
  body.typeBody(`${open().draft!.text}four\n`)
  bringBack()
  await body.saveBody()
  expect(fileOf(PLAN)).toMatch(/two, mine\n\nthree\nfour\n$/)
})

test('keeps the last of several changes to the tags, in whatever order the answers come', async () => {
  await show(PLAN)
  const answers = [Promise.withResolvers<string[]>(), Promise.withResolvers<string[]>()]
  const asked = vi.fn((_: { tags: string[] }) => answers[asked.mock.calls.length - 1]!.promise)
  core.answers['wiki:setTags'] = asked
  const saves = [head.addTag('B'), head.addTag('C')]
  expect(shownTags()).toEqual(['a', 'B', 'C'])
  files.set(PLAN.relPath, '---\ntags: [a, b, c]\n---\n')
  answers[1]!.resolve(['a', 'b', 'c'])
  await saves[1]
  answers[0]!.reject(new Error('Disk full'))
  await saves[0]
  expect(shownTags()).toEqual(['a', 'b', 'c'])
  expect(core.said).toEqual(['Disk full'])
})

test('shows the old value of a property again if the core refuses the change', async () => {
  await show(PLAN)
  core.answers['wiki:setFrontmatter'] = () => Promise.reject(new Error('x'.repeat(200)))
  const saving = head.saveProperty('owner', ' ')
  expect(state.headOf(open())!.meta).toEqual({ tags: '[a]' })
  await saving
  expect(state.headOf(open())!.meta).toEqual({ tags: '[a]', owner: 'Ann' })
  expect(core.said).toEqual(["Couldn't save that property"])
})

test('brings back a removed tag or property, also while another page is open', async () => {
  await show(PLAN)
  core.answers['wiki:setTags'] = ({ relPath, tags }) => {
    files.set(relPath, files.get(relPath)!.replace(/tags: .*/, `tags: [${tags}]`))
    return tags
  }
  core.answers['wiki:setFrontmatter'] = ({ relPath, patch }) => {
    files.set(relPath, files.get(relPath)!.replace(/owner: .*/, `owner: ${patch.owner ?? ''}`))
    return { tags: '[a]', ...(patch.owner && { owner: patch.owner }) }
  }
  await head.removeTag('a')
  const [undoTag] = core.toasts
  await head.saveProperty('owner', null)
  const [, undoOwner] = core.toasts
  expect(state.headOf(open())).toEqual({ tags: [], meta: { tags: '[]' } })
  await show(OTHER)
  undoTag!.action!.run()
  undoOwner!.action!.run()
  await vi.waitFor(() => expect(fileOf(PLAN)).toMatch(/^---\ntags: \[a\]\nowner: Ann\n/))
  expect(shownTags()).toEqual([])
})

test('links all mentions at once, and then reads the lists again', async () => {
  const hits = [OTHER, page('Third')].map((one) => ({
    ...one,
    snippet: '',
    matchStart: 0,
    matchLen: 0,
    hits: 1,
  }))
  core.answers['wiki:unlinkedMentions'] = () => hits
  await show(PLAN)
  await vi.waitFor(() => expect(open().mentions).toHaveLength(2))
  await mentions.linkMentions(hits)
  expect(open().mentions).toHaveLength(2)
  core.answers['wiki:linkMentions'] = ({ pages, title }) => (title === 'Plan' ? pages.length : 0)
  core.answers['wiki:unlinkedMentions'] = () => []
  core.answers['wiki:backlinks'] = () => hits
  await mentions.linkMentions(hits)
  expect(open()).toMatchObject({ mentions: [], backlinks: hits, isLinking: false })
  expect(core.said).toEqual(['no answer', 'Linked 2 mentions'])
})
