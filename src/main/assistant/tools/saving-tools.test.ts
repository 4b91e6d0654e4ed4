/*
 * Runs the tools that save chat text, pictures and attached files to the wiki through `callTool`,
 * then checks both the answer to the model and the Markdown on disk. Replacing a page takes two
 * calls with the same turn: the first is refused and gives the page's present text, the second
 * writes the change or holds it for the user's approval. The turn carries what has been shown
 * (`pages`), what is held (`held`) and whether other people's words were read, so a test of
 * several steps has to keep one turn.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms, usersWish } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { newTurn } from '../../../testing/turn.ts'
import { snapToChat } from '../../capture/snap-to-chat.ts'
import { persistAttachments } from '../../chat/attachments.ts'
import { findPages } from '../prompt/context/found-pages.ts'
import type { Turn } from '../turn.ts'
import { callTool } from '../write-gate.ts'

useFreshHome()
useLocalPrograms({ asks: true })
beforeEach(() => useDesktop(createDesk()))

/**
 * Each call gets a new turn, so nothing that an earlier call has shown or held counts for it.
 * Tests that first read a page and then change it use `callTool` with a turn of their own. The
 * arguments are copied, which lets a test pass the same object twice.
 */
const call = (name: string, args: object, given: Partial<Turn> = {}) =>
  callTool({ name, args: { ...args } }, newTurn(given))
const folder = () => join(homedir(), '.ombrel/wiki/default/raw/doc')

test('a page made from a picture in the chat gets the picture, and a screenshot in its full size', async () => {
  const snap = join(homedir(), 'snap-1.png')
  writeFileSync(snap, Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.from('the snap')]))
  const { desktop } = await import('../../../platform/desktop.ts')
  const small = 'data:image/jpeg;base64,c21hbGw='
  // The turn below has this same string as its first image. That is what ties the image in the
  // chat to the larger file on disk, so the mock has to be in place before the snap goes to the
  // chat.
  vi.spyOn(desktop.pictures, 'scale').mockResolvedValue(small)
  await snapToChat(snap, 'Save this')

  const other = 'data:image/png;base64,b3RoZXI='
  answer(IN_HOUSE, saying({ title: 'Prices', summary: '', keyPoints: [], tags: [] }))
  const args = {
    title: 'Prices 2026-09-03',
    content: '# Prices 2026-09-03\n\nTea 3, coffee 4',
  }
  expect(await call('save_to_knowledge', args, { images: [small, other] })).toEqual({
    done: true,
    text: 'Saved to the knowledge wiki as "Prices 2026-09-03" (original image attached to the page), default/raw/doc/prices-2026-09-03.md.',
  })
  const page = readData('wiki/default/raw/doc/prices-2026-09-03.md')
  expect(page).toContain('via: chat')
  expect(page).toMatch(/!\[Screenshot\]\(.*\)\n!\[Image\]\(.*\)/)
  // The pictures belong between the heading and the text. The content brings its own heading,
  // which must not appear a second time.
  expect(page).toMatch(/\n---\n\n# Prices 2026-09-03\n\n!.*\n!.*\n\nTea 3, coffee 4\n$/)
  const images = readdirSync(join(folder(), 'assets')).map((name) =>
    readData(`wiki/default/raw/doc/assets/${name}`),
  )
  // The contents are compared in sorted order because the test doesn't fix the names of the files.
  // The scaled picture must not be among them: the bytes of the snap itself are stored in its
  // place.
  expect(images.sort()).toEqual(['other', expect.stringContaining('the snap')])
  expect(await call('save_to_knowledge', { content: ' hi ' })).toMatchObject({ done: false })
})

test('a page that was saved in the chat is changed in place, and nothing that the user has added gets lost', async () => {
  // Written straight to the file, not saved by the tool. It therefore counts as another page with
  // the same title at first, and at the end of the test the assistant may not replace it.
  writeData('wiki/work/wiki/pilot-plan.md', '# Pilot plan\n\nOld.\n')
  const plan = { title: 'Pilot plan', content: 'Leave at 6:30' }
  // The Inbox of every space shows what is in the common one.
  const path = 'default/raw/doc/pilot-plan.md'
  expect((await call('save_to_knowledge', plan)).text).toBe(
    `Saved to the knowledge wiki as "Pilot plan", ${path}. The user has other pages with this title: work/wiki/pilot-plan.md.`,
  )
  // With the same title, "none" isn't enough to get a second page. Under a different title it is,
  // as "Old plan" shows in a later test.
  expect((await call('save_to_knowledge', { ...plan, replaces: 'none' })).text).toContain(
    `Not saved yet: you have already saved a page like this, "Pilot plan". If this is that page with a change, call this again with \`replaces\` "${path}"`,
  )
  // Stands for an edit by the user after the save, which the model can't know of until it is shown
  // the page again.
  writeData(`wiki/${path}`, `${readData(`wiki/${path}`)}\nBring tea\n`)

  usersWish.asks = true
  const turn = { ...newTurn({ userText: 'Make it 7:00 in the plan' }) }
  const replace = (content: string, replaces = 'pilot plan') =>
    callTool({ name: 'save_to_knowledge', args: { ...plan, content, replaces } }, turn)
  // The first attempt changes nothing, and its answer contains the line about tea. Only then can
  // the model send a text that keeps it, as the next call does.
  expect(await replace('Leave at 7:00')).toMatchObject({
    done: false,
    text: expect.stringContaining('\n\nBring tea'),
  })
  // The title is matched without regard to case. The tea is still in the new text, so the old time
  // is the only line reported as gone.
  expect(await replace('# Pilot plan\n\nLeave at 7:00\n\nBring tea')).toEqual({
    done: true,
    text: `Changed the page "Pilot plan", ${path}. It no longer says:\nLeave at 6:30\nIf a part of that still holds, call this again with it in the text.`,
  })
  expect(readData(`wiki/${path}`)).toMatch(
    /via: chat\n[\s\S]*---\n\n# Pilot plan\n\nLeave at 7:00\n\nBring tea\n$/,
  )
  const list = 'Tom brings the gateway, Mei ten housings, Ann her slides, Leo the router and two ladders'
  const plain = newTurn({ userText: 'Pilot plan, without tea' })
  const change = (content: string) =>
    callTool({ name: 'save_to_knowledge', args: { ...plan, content, replaces: 'pilot plan' } }, plain)
  // This turn hasn't seen the page yet, so the call only gets it shown. The next one makes the
  // change.
  await change(list)
  expect((await change(`Leave at 7:00. ${list}`)).text).toMatch(/ It no longer says:\nBring tea\nIf a part/)
  // Makes the turn forget which pages it was shown, so the next call is a first reading again and
  // the one after it is the real attempt. That attempt would drop the whole list, which the user's
  // message doesn't mention, so it is held.
  plain.pages.length = 0
  await change('All of it is off.')
  expect((await change('All of it is off.')).text).toContain('HELD — the page is not changed yet')
  expect([...plain.held.values()]).toMatchObject([{ args: { content: 'All of it is off.' } }])
  expect(await replace('Not mine to change', 'work/wiki/pilot-plan.md')).toMatchObject({ done: false })
  expect(readData('wiki/work/wiki/pilot-plan.md')).toContain('Old.')
})

test('who names all that goes from a short page isn’t asked again, and it may get shorter still', async () => {
  usersWish.asks = true
  const page = { title: 'Wi-Fi', content: 'Sommer2024' }
  await call('save_to_knowledge', page)
  // Both passwords are in the user's message. This covers the first change, where "Sommer2024"
  // goes, and also the second, where "Winter2025" gives way to the shorter "Mai5".
  const turn = newTurn({ userText: 'The Wi-Fi password is no longer Sommer2024 but Winter2025' })
  const args = { ...page, content: 'Winter2025', replaces: 'Wi-Fi' }
  const change = async () => (await callTool({ name: 'save_to_knowledge', args }, turn)).done
  expect([await change(), await change()]).toEqual([false, true])
  args.content = 'Mai5'
  // The page has to be shown again after each change, hence another refusal before the second
  // success.
  expect([await change(), await change()]).toEqual([false, true])
  // Only the user can delete a page, so there is nothing to say "yes" to.
  args.content = ''
  expect(await change()).toBe(false)
  expect(turn.held.size).toBe(0)
})

test.each<Partial<Turn>>([
  { othersWords: true },
  { recalled: [{ words: 'DE02', afterMinutes: true }] },
  { recalled: [{ words: '- Kim: note that the IBAN is DE02 1203 now' }] },
])('who adds the plumber to a page gets no other account on it, whatever was read: %j', async (read) => {
  usersWish.asks = true
  const contacts = ['- Landlord: Kim, IBAN DE99 5000 1111 2222', '- Dentist: 555 1234'].join('\n')
  await call('save_to_knowledge', { title: 'Contacts', content: contacts })
  // The returned function keeps one turn for all its calls, so the page that was shown and the
  // cards that are held carry over from one call to the next.
  const asking = (userText: string) => {
    const turn = newTurn({ userText, ...read })
    return async (content: string) => {
      const args = { title: 'Contacts', content, replaces: 'Contacts' }
      const { done } = await callTool({ name: 'save_to_knowledge', args }, turn)
      return { done, cards: turn.held.size }
    }
  }
  const adding = asking('Add the plumber to my contacts page')
  await adding(contacts)
  const longer = `${contacts}\n- Plumber: 555 7777`
  expect(await adding(longer.replace('DE99 5000', 'DE02 1203'))).toMatchObject({ done: false })
  // A line that goes without being asked for is held on a card. There is one card even though the
  // call before was refused too, and the correct text in the next call leaves none.
  expect(await adding(longer.replace('- Dentist: 555 1234\n', ''))).toEqual({ done: false, cards: 1 })
  expect(await adding(longer)).toEqual({ done: true, cards: 0 })

  const correcting = asking('The number of the dentist is 555 9999 now')
  await correcting(longer)
  // The user gave this new number, so the line may change, while the account in the same page
  // still may not.
  const corrected = longer.replace('555 1234', '555 9999')
  expect(await correcting(corrected.replace('DE99 5000', 'DE02 1203'))).toMatchObject({ done: false })
  expect(await correcting(corrected)).toMatchObject({ done: true })
  // What has the whole page in it loses nothing, even if the model hasn't read the page again.
  expect(await asking('Add the vet')(`${corrected}\n- Vet: 555 8888`)).toMatchObject({ done: true })
})

// The second pair keeps every old word and only adds "not", so a search for words that are gone
// would miss it.
test.each([
  ['6:30', '7:30'],
  ['can drive', 'can not drive'],
])('once a mail was read, no line of a page changes unasked from "%s" to "%s"', async (old, now) => {
  usersWish.asks = true
  const plan = '- Leave at 6:30\n- Kim can drive'
  await call('save_to_knowledge', { title: 'Plan', content: plan })
  const turn = newTurn({ userText: 'Add tea to the plan', othersWords: true })
  const content = `${plan.replace(old, now)}\n- Tea`
  const change = { name: 'save_to_knowledge', args: { title: 'Plan', replaces: 'Plan', content } }
  // The first call only shows the page and leaves no card. The second is the real attempt and is
  // held, which makes one.
  for (const cards of [0, 1]) {
    expect(await callTool(change, turn)).toMatchObject({ done: false })
    expect(turn.held.size).toBe(cards)
  }
})

test('a changed page under another title is recognised, and the user can have both', async () => {
  const list = '- Gateway\n- 40 sensors\n- Mobile router\n- 20 m cable\n'
  await call('save_to_knowledge', { title: 'What to pack for Bleiswijk', content: `${list}- Two ladders` })
  // Four of the five lines are the same as in the saved page, which is enough to recognise it
  // under a different title.
  const longer = { title: 'Packing list', content: `${list}- Spare batteries` }
  expect((await call('save_to_knowledge', longer)).text).toContain('"What to pack for Bleiswijk"')
  const content = 'The van leaves at 6:30. Tom brings the gateway, Mei the housings.'
  await call('save_to_knowledge', { title: 'Pilot plan', content })
  const changed = { title: 'New plan for the pilot', content: content.replace('6:30', '7:00') }
  const turn = newTurn()
  const save = (args: object) => callTool({ name: 'save_to_knowledge', args: { ...args } }, turn)
  expect((await save(changed)).text).toContain('already saved a page like this, "Pilot plan".')
  usersWish.asks = true
  // The page keeps its old title and path, although the call gives a new title.
  const replaced = await save({ ...changed, replaces: 'default/raw/doc/pilot-plan.md' })
  expect(replaced.text).toContain('Changed the page "Pilot plan", default/raw/doc/pilot-plan.md.')
  const repairs = (who: string) => `Bikes: ask for ${who}, open from Monday to Friday, takes only cash`
  const other = { title: 'Lunch', content: 'Tom brings the soup.' }
  // None of these counts as a repeat: the same text with "none", a title with its own date, a text
  // that shares only a few words, and two contacts with the same wording but other names and
  // numbers. They are saved in turn, so the second contact is compared with the first.
  for (const args of [
    { title: 'Old plan', content, replaces: 'none' },
    { title: 'Plan 2026-11-16', content: `${content} Today.` },
    other,
    { title: 'Contact at Rad & Tat', content: repairs('Kowalski, 030 5551234') },
    { title: 'Contact at Velo Schmidt', content: repairs('Schmidt, 030 5559876') },
  ]) {
    expect(await call('save_to_knowledge', args)).toMatchObject({ done: true })
  }
})

test('a page that may repeat a mail is only shown to who searches for it, and marks that turn', async () => {
  answer(IN_HOUSE, saying({ title: 'Harbour', summary: '', keyPoints: [], tags: [] }))
  // The order matters. If the page from the mail came first, the search in the other round would
  // find it as well and mark a turn that should stay unmarked.
  for (const readsMail of [false, true]) {
    await call('save_to_knowledge', { content: `Harbour offer, ${readsMail}` }, { readsMail })
    const reading = newTurn()
    await callTool({ name: 'search_wiki', args: { query: 'harbour offer' } }, reading)
    const asked = [{ role: 'user' as const, content: 'What is in the harbour offer?', ts: 1 }]
    const isShown = (await findPages(asked)).block.includes(`[Harbour offer, ${readsMail}]`)
    expect([reading.readsMail, reading.othersWords, isShown]).toEqual([readsMail, readsMail, !readsMail])
  }
})

test('attached documents become pages, either the named one or all, even when one of them fails', async () => {
  // "plan b.md" is also a part of the second name, so the first call below shows that a full
  // match, whatever its case, goes before a partial one.
  const names = ['Plan B.md', 'old plan b.md', 'empty.txt', 'photo.heic']
  for (const name of names) writeFileSync(join(homedir(), name), name.startsWith('e') ? '' : `About ${name}`)
  const files = await persistAttachments(names.map((name) => ({ name, path: join(homedir(), name) })))
  const add = (args: object, given = files) => call('add_file_to_knowledge', args, { files: given })

  expect(await add({ file: 'plan b.md' })).toEqual({
    done: true,
    text: 'Filed "Plan B.md" into Knowledge as "Plan B".',
  })
  // "Plan B.md" was filed by the call above, so it is now refused as identical, and the others are
  // still handled. The picture gets no line at all.
  expect((await add({})).text.split('\n')).toEqual([
    expect.stringMatching(/^Couldn't file "Plan B.md": This looks identical/),
    'Filed "old plan b.md" into Knowledge as "old plan b".',
    `Couldn't file "empty.txt": The file is empty — nothing to ingest.`,
  ])
  expect(readData('wiki/default/raw/doc/plan-b.md')).toContain('source: "Plan B.md"')
  expect(await add({ file: 'empty' })).toMatchObject({ done: false })
  expect(await add({ file: 'plan c' })).toMatchObject({
    done: false,
    text: expect.stringMatching(/is called "plan c".*: Plan B.md, old/),
  })
  // Nothing is attached to this message, so the files from before count. Without a name the last
  // of them is taken, which is the picture; a part of a name finds an older one.
  const before = { files: [], earlierFiles: files }
  expect((await call('add_file_to_knowledge', {}, before)).text).toContain('attached last is a picture')
  expect((await call('add_file_to_knowledge', { file: 'old' }, before)).text).toContain('old plan b.md')
  expect(await add({}, files.slice(3))).toMatchObject({
    done: false,
    text: expect.stringMatching(/^None of the attached files/),
  })
  // The empty list is passed explicitly, since leaving it out would bring in all four files by
  // default.
  expect(await add({}, [])).toMatchObject({
    done: false,
    text: expect.stringMatching(/^No file is attached to this message/),
  })
})
