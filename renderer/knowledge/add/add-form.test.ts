/*
 * Runs the form's functions against a fake core and checks what ends up in the stores, in the
 * toasts and in the calls to the core. By default the fake turns each source into a page and lists
 * it, and a test replaces single answers to make an addition fail or wait. The stores are shared
 * by all tests, so they are put back before each one. The cases go from choosing files through
 * submitting and importing to dropping files on Knowledge.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { IngestArgs, IngestResult } from '../../../src/shared/contract/wiki.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

/**
 * The fake has to be in place before the stores load. Static imports would run ahead of this line,
 * hence the `await import` below.
 */
const core = installFakeCore({ 'wiki:wikis': () => [], 'wiki:getCaptureWiki': () => 'default' })
const { useApp } = await import('../../app/store.ts')
const { useKnowledge } = await import('../known-pages.ts')
const { findChats, importChat, openAddForm, pickExport, pickDocuments, submit, useAddForm } = await import(
  './add-form.ts'
)
const { useAdding } = await import('./adding.ts')
const { dropDocuments } = await import('./drop-documents.ts')

/**
 * These first states are put back before each test.
 */
const blank = useAddForm.getState()
const nowhere = useKnowledge.getState()
const ingested: IngestArgs[] = []
let added: IngestResult[]

beforeEach(() => {
  added = []
  ingested.length = 0
  core.said.length = 0
  core.answers['wiki:list'] = () => added
  // Records what was asked for, and adds the page to the list that 'wiki:list' answers with.
  core.answers['wiki:ingest'] = (args) => {
    ingested.push(args)
    const title = args.source.kind === 'file' ? args.source.path : 'Pasted'
    const page = { wiki: args.wiki, section: 'raw/doc', relPath: `raw/doc/${title}.md`, title, mtime: 1 }
    added.push(page)
    return page
  }
  // `true` replaces the whole state instead of merging into it.
  useAddForm.setState(blank, true)
  useKnowledge.setState(nowhere, true)
  useAdding.setState({ names: [], done: 0, refusals: [] })
  useApp.setState({ view: 'wiki' })
})

/**
 * Only the name and the size are filled in, so a test can claim 11 MB without holding them.
 */
const file = (name: string, size = 5) => ({ name, size }) as File
const MB = 1024 * 1024

test('accepts documents up to 10 MB, and says why each other file is refused', async () => {
  await pickDocuments([file('plan.PDF', 10 * MB)])
  expect(useAddForm.getState().documents).toEqual([{ name: 'plan.PDF', path: '/picked/plan.PDF' }])
  await pickDocuments([file('plan.pdf', 10 * MB + 1)])
  expect(useAddForm.getState().error).toMatch('larger than 10 MB')
  // At 11 MB, cat.png breaks both rules, and its type is the reason given. The good a.md doesn't
  // keep the other two from being reported.
  await pickDocuments([file('a.md'), file('cat.png', 11 * MB), file('b.pdf', 11 * MB)])
  expect(useAddForm.getState().error).toMatch(
    /^cat\.png: .*type isn't supported.*\nb\.pdf: .*larger than 10 MB/,
  )
  // Files refused for the same reason share one sentence, with three names and a count of the
  // rest. The dot matches no line break, so a second line would fail this.
  await pickDocuments([1, 2, 3, 4, 5].map((number) => file(`${number}.png`)))
  expect(useAddForm.getState().error).toMatch(/^1\.png, 2\.png, 3\.png and 2 more: .*isn't supported.*$/)
})

test('adds all documents that were chosen, and keeps those that failed', async () => {
  const ingest = core.answers['wiki:ingest']!
  core.answers['wiki:ingest'] = (args) => {
    // After a.md one call is recorded, so the next one, for b.md, throws.
    if (ingested.length === 1 && !added[1]) throw new Error('The file is empty — nothing to ingest.')
    return ingest(args)
  }
  openAddForm()
  await pickDocuments([file('a.md'), file('b.md')])
  await submit()
  expect(useAddForm.getState()).toMatchObject({
    ...{ isOpen: true, phase: null, documents: [{ name: 'b.md' }] },
    error: 'b.md: The file is empty — nothing to ingest.',
  })
  core.answers['wiki:ingest'] = ingest
  core.answers['wiki:list'] = () => {
    // This push is about another document, which is still being added.
    core.push('wiki:ingest-progress', 'distilling')
    return added
  }
  // The form holds only b.md by now, so a.md isn't added a second time.
  await submit()
  expect(useAddForm.getState()).toMatchObject({ isOpen: false, phase: null, documents: [] })
  expect(added.map(({ title }) => title)).toEqual(['/picked/a.md', '/picked/b.md'])
})

test('a toast says how many of many documents failed while the dialog is closed, and Knowledge says why', async () => {
  core.answers['wiki:ingest'] = () => Promise.reject(new Error('The file is empty — nothing to ingest.'))
  // The dialog was never opened here, so the errors go to the list in Knowledge and to a toast.
  await pickDocuments(Array.from({ length: 200 }, (_, number) => file(`${number}.md`)))
  useApp.setState({ view: 'home' })
  await submit()
  expect(core.said).toEqual(['Not added to Knowledge: 200 of 200. Knowledge says why.'])
  expect(useAdding.getState().refusals[199]).toBe('199.md: The file is empty — nothing to ingest.')
})

test('keeps only the one that failed of two documents with the same name', async () => {
  const ingest = core.answers['wiki:ingest']!
  core.answers['wiki:ingest'] = (args) => {
    if (ingested.length === 1) throw new Error('The file is empty — nothing to ingest.')
    return ingest(args)
  }
  // Set directly, since the two need different paths. The failed document is found by its path; by
  // name, both would stay in the form.
  const [may, june] = ['may', 'june'].map((folder) => ({ name: 'notes.md', path: `/${folder}/notes.md` }))
  useAddForm.setState({ documents: [may!, june!] })
  await submit()
  expect(useAddForm.getState().documents).toEqual([june])
})

test('adds a pasted text, shows the progress, and opens the page', async () => {
  useKnowledge.setState({ space: 'work' })
  openAddForm()
  useAddForm.setState({ mode: 'text', text: '  ' })
  await submit()
  expect(useAddForm.getState().error).toBe('Paste or type some text first.')

  // Choosing a document also clears the error of the empty text.
  await pickDocuments([file('plan.pdf')])
  // The text is sent with its spaces, while a title of spaces counts as none and is left out.
  useAddForm.setState({ text: ' Flat fee. ', title: ' ' })
  // Nobody listens before `submit`, so this push must not make the form busy.
  core.push('wiki:ingest-progress', 'writing')
  expect(useAddForm.getState().phase).toBeNull()
  // Not awaited, so that the pushes arrive while the page is being made. `submit` is already
  // listening when it first waits.
  const adding = submit()
  core.push('wiki:ingest-progress', 'distilling')
  expect(useAddForm.getState().phase).toBe('distilling')
  // Returns at once because a phase is set, which is why only one call is recorded below.
  await submit()
  await adding
  expect(ingested).toEqual([{ source: { kind: 'text', text: ' Flat fee. ' }, wiki: 'work' }])
  expect(useAddForm.getState()).toMatchObject({ isOpen: false, phase: null, text: '' })
  // The document was chosen in the other tab, and wasn't part of this page.
  expect(useAddForm.getState().documents).toMatchObject([{ name: 'plan.pdf' }])
  expect(useKnowledge.getState().selected).toMatchObject({ title: 'Pasted' })
})

test('keeps a text that could not be added, and shows the error also when the dialog is closed', async () => {
  core.answers['wiki:ingest'] = () =>
    Promise.reject(new Error('This looks identical to “Fees” already in Knowledge — not added.'))
  openAddForm()
  useAddForm.setState({ mode: 'text', text: 'Flat fee.' })
  const adding = submit()
  // Closed while the core is still working, so the error must reach the user by a toast.
  useAddForm.setState({ isOpen: false })
  await adding
  expect(core.said).toEqual(['This looks identical to “Fees” already in Knowledge — not added.'])
  // Opening an idle form clears the old error but keeps the text.
  openAddForm()
  expect(useAddForm.getState()).toMatchObject({ text: 'Flat fee.', phase: null, error: null })
})

test('lists chats that are new since the last look, below those of an export', async () => {
  const chat = { project: 'x', title: 'Chat', preview: '', mtime: 1, sizeKb: 3 }
  core.answers['ai:sessions'] = () => []
  core.answers['ai:pickExport'] = () => [{ ...chat, id: 'exported', tool: 'claude-desktop' }]
  await findChats()
  await pickExport()
  // A new search replaces the Claude Code chats and keeps those of other tools, in front.
  core.answers['ai:sessions'] = () => [{ ...chat, id: 'new', tool: 'claude-code' }]
  await findChats()
  expect(useAddForm.getState().chats?.map(({ id }) => id)).toEqual(['exported', 'new'])
})

test('offers the page of an imported chat in a toast if the user has gone to another screen', async () => {
  const page = { wiki: 'work', section: 'raw/doc', relPath: 'raw/doc/chat.md', title: 'Chat', mtime: 1 }
  // Held open so that the user can leave the screen before the import ends.
  const { promise, resolve } = Promise.withResolvers<IngestResult>()
  core.answers['ai:importSession'] = () => promise
  const importing = importChat({
    id: 'a',
    tool: 'claude-code',
    project: 'x',
    title: 'Chat',
    preview: '',
    mtime: 1,
    sizeKb: 3,
  })
  useApp.setState({ view: 'home' })
  added = [page]
  resolve(page)
  await importing
  // Nothing is opened behind the user's back; the toast's action does it.
  expect(useKnowledge.getState().selected).toBeNull()
  core.toasts.at(-1)!.action!.run()
  expect(useApp.getState()).toMatchObject({ view: 'wiki', wikiFocus: { relPath: page.relPath } })
})

test('adds dropped documents one after the other, and keeps the reason for each that was refused', async () => {
  const ingest = core.answers['wiki:ingest']!
  // One entry is taken per call, and an empty one lets the document through: b.pdf and c.md fail.
  const reasons = ['', 'ENOENT: /home/x', 'The file is empty — nothing to ingest.', '']
  const progress: number[] = []
  core.answers['wiki:ingest'] = (args) => {
    const { names, done } = useAdding.getState()
    expect(names).toEqual(['a.md', 'b.pdf', 'c.md', 'd.txt'])
    progress.push(done)
    const reason = reasons.shift()
    if (reason) throw new Error(reason)
    return ingest(args)
  }
  await dropDocuments(
    ['a.md', 'cat.png', 'b.pdf', 'c.md', 'd.txt'].map((name) => file(name)),
    'work',
  )
  // The refused cat.png never counts, so four documents give 0 to 3.
  expect(progress).toEqual([0, 1, 2, 3])
  // The system's error with its path is replaced by a plain sentence, while the readable one is
  // kept.
  const refusals = [
    expect.stringMatching(/^cat\.png: That file type isn't supported/),
    "Couldn't add b.pdf",
    'c.md: The file is empty — nothing to ingest.',
  ]
  expect(useAdding.getState()).toEqual({ names: [], done: 0, refusals })
  await vi.waitFor(() => expect(useKnowledge.getState().selected?.title).toBe('/picked/d.txt'))
  expect(core.said).toEqual([])

  // On another screen, nobody sees the list.
  useApp.setState({ view: 'home' })
  await dropDocuments([file('dog.png'), file('cow.png')], 'work')
  expect(core.said).toEqual(['Not added to Knowledge: 2 of 2. Knowledge says why.'])
})
