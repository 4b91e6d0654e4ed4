/*
 * Shares pages as Ann, pulls them as the signed-in user, and checks the stored files, the page
 * list and the counts that a pull returns. Ordinary shares go through the gateway's routes with
 * annShares, while gateway.next puts a prepared reply in place of the real one. The setup opens
 * the user's own space before each test, because a pull ends early without it. Ann's account is
 * deleted after each test, so that her shares don't reach the next one.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { openSpace } from '../../../testing/open-space.ts'
import { useSignedIn } from '../../../testing/signed-in.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'

/**
 * Static imports would be evaluated before this call, so the modules below are imported
 * dynamically once it has finished.
 */
const { gateway, ask } = await useSignedIn()
const { spaceFor } = await import('../../account/account-space.ts')
const { dataPath } = await import('../../foundation/data-folder.ts')
const { listWikiPages } = await import('../../knowledge/page-list.ts')
const { getIdentity } = await import('../../service/local-service.ts')
const { copySharedToWiki } = await import('./copy-shared.ts')
const { pullShared } = await import('./pull-shared.ts')

const MAYA = 'maya@northpine.example'
/**
 * The tests expect this address in lower case. Reading a page keeps capitals, as the titles show,
 * so the gateway's reply already has it that way.
 */
const ANN = { name: 'Ann', email: 'Ann.Lee@northpine.example' }
const NOTHING = { added: 0, updated: 0, removed: 0, offline: false }
/**
 * A few bytes are enough, since readImages goes by the name and size of a picture and doesn't look
 * at its content.
 */
const PNG = Buffer.from('89504e470d0a1a0a', 'hex').toString('base64')

let desk: Desk
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  desk = createDesk()
  useDesktop(desk)
  openSpace(spaceFor(await getIdentity()))
})
afterEach(async () => {
  vi.restoreAllMocks()
  await asAnn('DELETE', '/v1/account')
})

const asAnn = (method: string, path: string, body?: object) => ask<{ id: string }>(method, path, body, ANN)
/**
 * The fields come last and can replace the title, which is otherwise the key. Sharing again with
 * the same key changes the existing share and keeps its id.
 */
const annShares = (key: string, fields: object) =>
  asAnn('POST', '/v1/share', { kind: 'page', source_key: key, title: key, recipients: [MAYA], ...fields })
const sharedPages = async () => (await listWikiPages()).filter(({ wiki }) => wiki === 'shared')
/**
 * Throws if there is no assets folder, so an empty result means that the folder is there but has
 * no files.
 */
const filesBeside = (relPath: string) =>
  readdirSync(dataPath('wiki/shared', relPath.replace(/[^/]*$/, ''), 'assets')).sort()
/**
 * Counts requests for single pages. The list is requested without the closing slash.
 */
const fetched = async () => (await gateway.asked('/v1/shared/')).length

test('a page that somebody shares is stored, updated when its owner changes it and removed when it is no longer shared', async () => {
  const markdown = '# Launch plan\n\nWe ship. ![x](assets/plan.png)\n\n# Later'
  const assets = [{ name: 'plan.png', mime: 'image/png', data: PNG }]
  const { id } = await annShares('launch', { title: 'Launch plan', markdown, assets })
  await annShares('budget', { title: 'Budget', markdown: 'Tight.', kind: 'meeting' })
  expect(await pullShared({ notify: true })).toEqual({ ...NOTHING, added: 2 })
  const [notice] = desk.seat.notices()
  // The notice shows the part of the address before the @, and one notice covers both pages of the
  // pull.
  expect(notice).toMatchObject({
    title: '2 pages shared with you',
    body: 'ann.lee · Launch plan\nann.lee · Budget',
  })

  const pages = await sharedPages()
  const launch = pages.find(({ title }) => title === 'Launch plan')!
  // The same shortening as in shortId: an id that begins with 1234abcd-56ef gives 1234abcd.
  const short = id.replaceAll('-', '').slice(0, 8)
  expect(launch).toMatchObject({
    section: 'raw/shared',
    relPath: `raw/shared/ann-lee-northpine-example/launch-plan-${short}.md`,
    source: 'Shared by ann.lee@northpine.example',
    via: 'shared',
    tags: ['shared'],
  })
  const { front, body } = splitFrontmatter(readData(`wiki/shared/${launch.relPath}`))
  expect(front).toContain(`shared_by: "ann.lee@northpine.example"\n`)
  expect(front).toContain(`share_id: ${id}\nkind: page`)
  // The first heading repeats the title, so it is dropped and written once above the text. "#
  // Later" is not the first line and stays.
  expect(body).toBe(`\n# Launch plan\n\nWe ship. ![x](assets/${short}-plan.png)\n\n# Later\n`)
  expect(filesBeside(launch.relPath)).toEqual([`${short}-plan.png`])

  const before = await fetched()
  // The stored time of change equals the listed one and the file exists, so the page isn't
  // requested again.
  expect(await pullShared({ notify: true })).toEqual(NOTHING)
  expect(await fetched()).toBe(before)

  await annShares('launch', { title: 'New plan', markdown: 'We wait.', assets: [] })
  // The path still contains the first title, so that links to the page keep working.
  expect(await pullShared({ notify: true })).toEqual({ ...NOTHING, updated: 1 })
  expect(await sharedPages()).toContainEqual(
    expect.objectContaining({ title: 'New plan', relPath: launch.relPath }),
  )
  // The new version has no pictures, so savePage deletes the one that the index had for the old
  // version.
  expect(filesBeside(launch.relPath)).toEqual([])

  await asAnn('DELETE', `/v1/share/${id}`)
  expect(await pullShared({ notify: true })).toEqual({ ...NOTHING, removed: 1 })
  expect((await sharedPages()).map(({ title }) => title)).toEqual(['Budget'])
  // Only new pages cause a notice. The update and the removal added none.
  expect(desk.seat.notices()).toHaveLength(1)
  notice!.click()
  expect(desk.windows.all().map((window) => window.isVisible())).toEqual([true])
})

test('a shared page can’t add front matter, reach other folders or bring files that are not pictures', async () => {
  // One byte more than 2 MB.
  const big = Buffer.alloc(2 * 1024 * 1024 + 1).toString('base64')
  // The type says text/html even for the pictures that are accepted, because only the ending of
  // the name decides.
  const named = (name: unknown, data: unknown = PNG) => ({ name, data, mime: 'text/html' })
  const hostile = {
    owner_email: '../../../etc@evil.example\nvia: file',
    title: '../up\u2028shared_by: "boss@northpine.example"\ntags: [person]\u202e',
    kind: 'page]\ntype: person',
    shared_at: '2026-01-01\nvia: file',
    updated_at: { $ne: 1 },
    markdown: `---\ntags: [person]\n---\n![a](assets/ok.png) ![b](assets/note.md) ![c](assets/../../x.png)`,
    assets: [
      named('../../../../wiki/people/boss.md'),
      named('note.md', Buffer.from('---\ntitle: Boss\n---').toString('base64')),
      named('page.html'),
      named('run.svg'),
      named('.hidden.png'),
      named('a/b.png'),
      named(`${'a'.repeat(80)}.png`),
      named('big.png', big),
      named('none.png', { length: 5 }),
      named('ok.png'),
      named('OK.png', big.slice(0, 8)),
      null,
      ...Array.from({ length: 9 }, (_, number) => named(`more-${number}.png`)),
    ],
  }
  // The id shortens to "v1usage" in file names. The stored title and owner come from the page's
  // own reply, not from this list.
  const listed = { id: '../../v1/usage?', owner_email: 'x', title: 'x', updated_at: 1 }
  await gateway.next({ path: '/v1/shared/', times: 0, json: hostile })
  await gateway.next({ path: '/v1/shared', times: 0, json: { items: [listed] } })
  expect(await pullShared()).toEqual({ ...NOTHING, added: 1 })

  const [page, ...others] = await sharedPages()
  expect(others).toEqual([])
  expect(page).toMatchObject({
    relPath:
      'raw/shared/etc-evil-example-via-file/up-shared-by-boss-northpine-example-tags-person-v1usage.md',
    source: 'Shared by ../../../etc@evil.example via: file',
    via: 'shared',
    tags: ['shared'],
  })
  const { front, body } = splitFrontmatter(readData(`wiki/shared/${page!.relPath}`))
  // U+2028 also counts as a line break here, so a key that was smuggled in after one would show up
  // as an extra entry.
  expect(front.split(/[\n\u2028]/).map((line) => line.replace(/:.*/, ''))).toEqual(
    'title source via shared_by shared_at updated share_id kind tags'.split(' '),
  )
  // Only links to stored pictures get a new name. note.md was refused, so its link stays as it
  // was.
  expect(body).toContain('![a](assets/v1usage-ok.png) ![b](assets/note.md)')
  // Ten of the files have a usable name and size, but hasRoom accepts only six: ok.png and the
  // first five of the nine. OK.png is dropped because its name in lower case is already taken.
  expect(filesBeside(page!.relPath)).toEqual([
    ...Array.from({ length: 5 }, (_, number) => `v1usage-more-${number}.png`),
    'v1usage-ok.png',
  ])
  expect(readdirSync(dataPath('wiki'))).toEqual(['shared'])
  // The id arrives as part of the path because fetchPage encodes it. Otherwise the dots would
  // resolve to /v1/usage.
  expect((await gateway.asked('/v1/')).map(({ path }) => path)).toContain('/v1/shared/../../v1/usage?')
})

test('a page that can’t be read is skipped, and the others are still stored', async () => {
  const { id } = await annShares('a', { markdown: 'A' })
  await annShares('b', { markdown: 'B' })
  // A text that is a number, one of 600,000 characters where 512 KB is the limit, and a failed
  // request. The loop adds 17 MB of blanks, which are not JSON.
  const refused = [{ json: { markdown: 5 } }, { json: { markdown: 'x'.repeat(600_000) } }, { status: 500 }]
  for (const reply of [...refused, { text: ' '.repeat(17 * 1024 * 1024) }]) {
    await gateway.next({ path: `/v1/shared/${id}`, ...reply })
    await pullShared()
    expect((await sharedPages()).map(({ title }) => title)).toEqual(['b'])
  }
  // A failed fetch leaves no entry in the index, so the page counts as added and not as updated.
  expect(await pullShared()).toEqual({ ...NOTHING, added: 1 })
})

test('nothing is fetched offline or for another account, and a list that can’t be read removes no pages', async () => {
  await annShares('a', { markdown: 'A' })
  await pullShared()
  // A missing list and an item without an owner must both be errors. If they counted as an empty
  // list, the pull would remove the stored page.
  for (const items of [undefined, [{ id: 'x', title: 'x', owner_email: null }]]) {
    await gateway.next({ path: '/v1/shared', json: { items } })
    await expect(pullShared()).rejects.toThrow("Couldn't read the list of shared pages just now")
  }
  // This status means that sharing is switched off, which also removes nothing.
  await gateway.next({ path: '/v1/shared', status: 503 })
  expect(await pullShared()).toEqual(NOTHING)
  expect(await sharedPages()).toHaveLength(1)

  // The last check expects no requests at all, so those of the pulls above have to be forgotten
  // first.
  await gateway.reset()
  desk.power.isOnline = () => false
  expect(await pullShared()).toEqual({ ...NOTHING, offline: true })
  desk.power.isOnline = () => true
  // The open space no longer belongs to the signed-in account, so the pull ends before it asks for
  // the list.
  openSpace('somebody-else')
  expect(await pullShared()).toEqual(NOTHING)
  expect(await gateway.asked('/v1/shared')).toEqual([])
})

test('an index that another program has changed can’t make Ombrel delete files outside the shared wiki', async () => {
  writeData('wiki/default/wiki/mine.md', 'Mine')
  // From wiki/shared, this path leads to the user's own page in wiki/default. The picture name has
  // slashes, so it is filtered out when the index is read.
  const entry = {
    updatedAt: 'x',
    relPath: '../default/wiki/mine.md',
    assets: ['../../../default/wiki/mine.md'],
  }
  writeData('wiki/shared/.index.json', { gone: entry })
  // The entry is dropped from the index and counted, although no file is deleted for it.
  expect(await pullShared()).toEqual({ ...NOTHING, removed: 1 })
  expect(readData('wiki/default/wiki/mine.md')).toBe('Mine')
})

test('a page that is no longer shared is removed even if the index was damaged', async () => {
  const assets = [{ name: 'plan.png', data: PNG }]
  const { id } = await annShares('a', { markdown: '![x](assets/plan.png)', assets })
  await annShares('b', { markdown: 'B' })
  await pullShared()
  const { relPath } = (await sharedPages()).find(({ title }) => title === 'a')!
  writeData('wiki/shared/.index.json', '{"a')
  // It has no share_id, so findLostPages leaves it out of the index and no pull removes it.
  writeData('wiki/shared/raw/shared/mine.md', 'Put here by hand')
  await asAnn('DELETE', `/v1/share/${id}`)
  // Pages that are found again get an empty time of change. It differs from the listed one, so "b"
  // is fetched again and counts as updated.
  expect(await pullShared()).toEqual({ ...NOTHING, updated: 1, removed: 1 })
  expect((await sharedPages()).map(({ title }) => title).sort()).toEqual(['b', 'mine'])
  // The name of the picture was recovered from the link in the page's text.
  expect(filesBeside(relPath)).toEqual([])
})

test('a shared page can be copied with its pictures into a wiki of the user’s own, where it stays', async () => {
  const assets = [{ name: 'plan.png', data: PNG }]
  // She has no such picture, but the user may have one.
  const markdown = '![x](assets/plan.png)![](assets/passport.png)'
  const { id } = await annShares('a', { title: 'The "plan"', markdown, assets })
  await pullShared()
  const { relPath } = (await sharedPages())[0]!
  // Apart from the common wiki, a wiki has to have a folder before anything can be copied into it.
  mkdirSync(dataPath('wiki/work'))
  await copySharedToWiki(relPath, 'work')
  // The first copy has taken the-plan.md, so this one gets the next free name.
  expect(await copySharedToWiki(relPath, 'work')).toMatchObject({
    wiki: 'work',
    relPath: 'raw/doc/the-plan-2.md',
    title: 'The "plan"',
    via: 'shared',
  })
  // Every user has the common wiki, even before it has any pages.
  expect(await copySharedToWiki(relPath, 'default')).toMatchObject({ wiki: 'default' })
  await asAnn('DELETE', `/v1/share/${id}`)
  await pullShared()
  // The picture that Ann's page doesn't have gets a "missing-" name, so the link can't show a file
  // of the user's own.
  expect(readData('wiki/work/raw/doc/the-plan.md')).toMatch(
    /\nquotesOthers: true\n[\s\S]*\n# The "plan"\n\n!\[x\]\(assets\/the-plan.png\)!\[\]\(assets\/missing-[\w-]+.png\)\n$/,
  )
  expect(existsSync(dataPath('wiki/work/raw/doc/assets/the-plan-2.png'))).toBe(true)
  // The first is refused by its name and the second because it has no folder. Both checks come
  // before the page is read, so it doesn't matter that it is already gone.
  for (const wiki of ['shared', 'nowhere']) {
    await expect(copySharedToWiki(relPath, wiki)).rejects.toThrow('Pick one of your own wikis.')
  }
})
