/*
 * Runs ingestDocument from end to end: sources are written into the home folder or given as text,
 * and the results are read back from the wiki folder below it. The model and the choice of an
 * encoding come in as options, while the local service answers through a stub that reports an
 * error unless a test replaces it. Tests that add several documents depend on their order, because
 * earlier pages take names and make an equal text a copy. The table at the end checks captureVia
 * alone, and the PDFs are assembled by a small builder at the bottom.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { type Question, useDesktop } from '../../platform/desktop.ts'
import type { IngestAttachment, IngestSource } from '../../shared/contract/wiki.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { zipFile } from '../../testing/zip-file.ts'
import { chooseDecoding } from './choose-decoding.ts'
import { captureVia } from './document-page.ts'
import { ingestDocument } from './ingest.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
// Set again before each test, so a converter's answer that one test has registered does not carry
// over to the next. With this error, the text has to come from the readers in the program itself.
beforeEach(() => answer('POST /mcp', { body: { error: { message: 'no such skill' } } }))

const file = (name: string, content: string | Buffer): IngestSource => {
  const path = join(homedir(), name)
  writeFileSync(path, content)
  return { kind: 'file', path }
}
const text = (written: string): IngestSource => ({ kind: 'text', text: written })
/**
 * The time of adding differs from run to run, so it is replaced by a fixed word. Without that, the
 * front matter could not be compared as a whole.
 */
const pageOf = (relPath: string) =>
  readFileSync(join(homedir(), '.ombrel/wiki/default', relPath), 'utf8').replace(
    /^ingested: .*Z$/m,
    'ingested: now',
  )
/**
 * A recursive listing also names the folder "assets" itself, which is left out here, while the
 * files in it stay as "assets/…". Sorting makes the result independent of the order in which the
 * disk lists names. The folder must exist already, or readdirSync throws.
 */
const stored = () => {
  const folder = join(homedir(), '.ombrel/wiki/default/raw/doc')
  return (readdirSync(folder, { recursive: true }) as string[]).filter((name) => name !== 'assets').sort()
}

test('the user is asked which text is right when a short file doesn’t say its encoding', async () => {
  // "价格,40" in the encoding GB 18030.
  const prices = file('prices.csv', Buffer.from('bcdbb8f12c3430', 'hex'))
  // The buttons carry the decoded texts themselves, so the answer is the position of the right
  // reading. If that reading were not offered, indexOf would give -1.
  const ask = vi.fn(async ({ buttons }: Question) => buttons.indexOf('价格,40'))
  useDesktop({ application: { locale: () => 'en' }, dialogs: { ask } } as never)
  const { relPath } = await ingestDocument({ source: prices, wiki: 'default' }, { chooseDecoding })
  expect(pageOf(relPath)).toContain('\n价格,40\n')
  // The bytes differ from the first file in one digit (50 instead of 40), as do those of the third
  // file (60), so that no correct reading equals a page added before. Here no chooseDecoding is
  // passed, so the likeliest text is taken and the page carries a warning.
  const unasked = file('more.csv', Buffer.from('bcdbb8f12c3530', 'hex'))
  expect(pageOf((await ingestDocument({ source: unasked, wiki: 'default' })).relPath)).toContain(
    '\n> Some letters may be wrong here',
  )
  // Cancelling has to end the whole operation. The choice is awaited before the search for copies,
  // so the message is about the file not being added, although its text is in Knowledge by now.
  ask.mockImplementation(async ({ cancelButton }) => cancelButton!)
  const again = ingestDocument({ source: prices, wiki: 'default' }, { chooseDecoding })
  await expect(again).rejects.toThrow('“prices.csv” was not added.')

  // In a Chinese interface, the Chinese reading comes first.
  useDesktop({ application: { locale: () => 'zh-CN' }, dialogs: { ask } } as never)
  // Accepting the default button gives the right text only if the Chinese reading is the one
  // preselected.
  ask.mockImplementation(async ({ defaultButton }) => defaultButton!)
  const source = file('last.csv', Buffer.from('bcdbb8f12c3630', 'hex'))
  const last = await ingestDocument({ source, wiki: 'default' }, { chooseDecoding })
  expect(pageOf(last.relPath)).toContain('\n价格,60\n')
})

test('a file becomes a page with the summary of the model, a picture and a link to the original file', async () => {
  // The reply is untidy on purpose: the expected page has only two of the four tags, written as
  // slugs, a trimmed summary, and no empty key point.
  const reply = {
    title: 'Quarterly plan',
    tags: ['Road Map', 'a/b testing', '!', 7],
    summary: ' Forty seats. ',
    key_points: ['Seats: 40', ''],
  }
  // The JSON comes after a sentence and inside a code fence, so distill has to find it within the
  // answer.
  const chat = vi.fn(async () => `Here you are:\n\`\`\`json\n${JSON.stringify(reply)}\n\`\`\``)
  const phases: string[] = []
  // The text has 10 + 5 * 50,000 = 250,010 characters, which is above the limit of 200,000. Of the
  // three attachments only the JPEG is kept: the first is not an image, and /dev/zero is not a
  // regular file, so it is skipped before anything is read from it.
  const page = await ingestDocument(
    {
      source: file('plan [v2] 2026-03-01.txt', `5*3 seats\n${'seat '.repeat(50_000)}`),
      wiki: 'default',
      attachments: [
        { dataUrl: 'data:text/html;base64,AAAA' },
        { dataUrl: 'data:image/jpeg;base64,AAAA', caption: 'The [new] room' },
        { path: '/dev/zero' },
      ],
    },
    { chat, onPhase: (phase) => phases.push(phase) },
  )

  expect(phases).toEqual(['extracting', 'distilling', 'writing'])
  // The model's title has no date, so withDateOf appends the one that ends the source's title. The
  // slug, and with it the names of the picture and the original, follow from the completed title.
  expect(page).toEqual({
    wiki: 'default',
    section: 'raw/doc',
    relPath: 'raw/doc/quarterly-plan-2026-03-01.md',
    title: 'Quarterly plan 2026-03-01',
    mtime: expect.any(Number),
  })
  const [above, full = ''] = pageOf(page.relPath).split('## Full text\n')
  // The brackets of the caption are gone, because they would interfere with the Markdown syntax of
  // the image.
  expect(above).toBe(`---
title: "Quarterly plan 2026-03-01"
tags: [road-map, ab-testing]
source: "plan [v2] 2026-03-01.txt"
via: file
ingested: now
images: [assets/quarterly-plan-2026-03-01.jpg]
file: "assets/quarterly-plan-2026-03-01.txt"
---

# Quarterly plan 2026-03-01

![The new room](assets/quarterly-plan-2026-03-01.jpg)

## Summary

Forty seats.

## Key points

- Seats: 40

---

`)
  // The link's text loses its brackets too, but the full text is stored as written: the asterisk
  // in "5*3" is not escaped.
  expect(full).toMatch(
    /^\n\[plan v2 2026-03-01\.txt\]\(assets\/quarterly-plan-2026-03-01\.txt\)\n\n5\*3 seats\n/,
  )
  expect(full).toMatch(/\n\n\[Truncated: the original .* were kept\.\]\n$/)
  // The model is given only a part of the roughly 200,000 characters kept: more than 35,000 and at
  // most 40,001.
  expect(chat).toHaveBeenCalledWith([
    { role: 'system', content: expect.stringMatching(/^You distill documents/) },
    { role: 'user', content: expect.toSatisfy((asked) => asked.length > 35_000 && asked.length <= 40_001) },
  ])
})

test('the first line of a file keeps its indentation, and a table its first, empty cell', async () => {
  // Blank lines at the start may go, but not the tab after them. If the text were simply trimmed,
  // "Jan" would move into the column of the names.
  const source = file('sales.tsv', '\n\tJan\tFeb\nAnn\t1\t2\n\n')
  const { relPath } = await ingestDocument({ source, wiki: 'default' })
  expect(pageOf(relPath)).toContain('\n\n\tJan\tFeb\nAnn\t1\t2\n')
})

test('a title that the user has typed is not replaced by the one of the model', async () => {
  const chat = async () => '{"title": "Quarterly plan"}'
  const source: IngestSource = { kind: 'text', text: 'Forty seats.', title: ' Offer ' }
  const titleOf = async (options: object) =>
    (await ingestDocument({ source, wiki: 'default' }, { chat, ...options })).title
  expect(await titleOf({ isTitleTyped: true })).toBe('Offer')
  // The object is shared by both calls. With the same text, the second would be refused as a copy
  // of the first page.
  source.text = 'Fifty seats.'
  expect(await titleOf({})).toBe('Quarterly plan')
})

test('a Markdown file keeps its title, its text and its properties', async () => {
  // Both values compete with those of the note, and neither may reach the page.
  const chat = async () => '{"title": "tags:", "tags": ["other"]}'
  const added = async (name: string, content: string) => {
    const { title, relPath } = await ingestDocument(
      { source: file(name, content), wiki: 'default' },
      { chat },
    )
    // The note's own properties come after the page's, of which "file" is the last here. The lazy
    // match stops at the line that closes the front matter.
    const [, front = ''] = /^file: .*\n([\s\S]*?)---\n/m.exec(pageOf(relPath)) ?? []
    return { title, front, text: pageOf(relPath).split('.md)\n\n')[1] }
  }
  const text = '# Day 1\nSee [[Note 4]] and *so*.\n'
  // The page has a "source" of its own, so the note's is kept under another name. The title falls
  // back to the file name, as the note has none.
  expect(await added('Trip.md', `---\ntags:\n  - travel\nsource: web\n---\n\n${text}`)).toEqual({
    title: 'Trip',
    front: 'tags:\n  - travel\nnote-source: web\n',
    text,
  })
  // A title among the properties wins over the file name, and is not repeated among the kept ones.
  // The same body is accepted a second time because the properties differ.
  expect(await added('x.md', `---\ntitle: "My trip"\nstatus: done\n---\n${text}`)).toEqual({
    title: 'My trip',
    front: 'status: done\n',
    text,
  })
})

test('the text of the local service’s converter is used if there is one', async () => {
  // The converter's result is JSON inside a text field of the reply, so it is encoded twice.
  const converted = JSON.stringify({ markdown: '# Offer\n\n40 seats', title: 'The offer' })
  answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: converted }] } } })
  const { relPath, title } = await ingestDocument({ source: file('offer.epub', 'PK'), wiki: 'default' })
  expect(title).toBe('The offer')
  expect(pageOf(relPath)).toContain(
    'converter: markitdown\n---\n\n# The offer\n\n## Full text\n\n# Offer\n\n40 seats\n',
  )
})

test('documents can be read without the local service', async () => {
  const word = zipFile({ 'word/document.xml': '<w:p><w:t>Forty seats</w:t></w:p>' })
  const seats = 'We have ordered forty seats for the new office in May.'
  const sources = [
    file('offer.docx', word),
    file('offer.pdf', pdf(`(${seats})`)),
    file('offer.html', '<title>\r\n  Seats\r\n for all </title><p>Forty</p>'),
    text('\n---\n\n## Seats for May\nForty'),
  ]
  // The sources are added one after another, so that it is certain which of the two pages named
  // "offer" gets the number.
  const pages = []
  for (const source of sources) pages.push(await ingestDocument({ source, wiki: 'default' }))
  expect(pages.map(({ title }) => title)).toEqual(['offer', 'offer', 'Seats for all', 'Seats for May'])
  // An original takes the name of its page: the PDF becomes "offer-2.pdf" although "offer.pdf" is
  // free. The pasted text has no original.
  expect(stored()).toEqual([
    'assets/offer-2.pdf',
    'assets/offer.docx',
    'assets/seats-for-all.html',
    'offer-2.md',
    'offer.md',
    'seats-for-all.md',
    'seats-for-may.md',
  ])
  expect(pageOf('raw/doc/offer-2.md')).toContain(`\n\n${seats}\n`)
})

test('a Chinese PDF can be read even if it contains no font', async () => {
  const order =
    '我们为新办公室订购了四十把椅子，五月送到，由市场部负责签收，请各部门配合完成，并在收到之后一周之内付清余款。'
  // Node writes UTF-16 with the low byte first, but the font's encoding expects the high byte
  // first, hence the swap.
  const letters = Buffer.from(order, 'utf16le').swap16().toString('hex')
  // The font is only named, not embedded, and so is its encoding. The reader must therefore bring
  // the table that maps the codes to characters.
  const font = `<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[
    <</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>>>]>>`
  const { relPath } = await ingestDocument({
    source: file('订单.pdf', pdf(`<${letters}>`, font)),
    wiki: 'default',
  })
  expect(pageOf(relPath)).toContain(`\n\n${order}\n`)
})

test('a PDF with radicals in place of characters that look alike can be found by these', async () => {
  const font = `<</Type/Font/Subtype/Type0/BaseFont/A/Encoding/Identity-H/ToUnicode/Identity-H/DescendantFonts[
    <</Type/Font/Subtype/CIDFontType2/BaseFont/A/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>>>]>>`
  // Some of these characters are radicals with code points of their own, such as ⼈ (U+2F08) in
  // place of 人 (U+4EBA). A search for the usual character would miss them.
  const written = '⻓期借款两千万⼈⺠币，⼀⽉到账。'.repeat(4)
  const source = file('借款.pdf', pdf(`<${Buffer.from(written, 'utf16le').swap16().toString('hex')}>`, font))
  const read = async () => pageOf((await ingestDocument({ source, wiki: 'default' })).relPath)
  expect(await read()).toContain('长期借款两千万人民币，一月到账。')
  const converted = JSON.stringify({ markdown: '⻚⻅⻋⻔' })
  answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: converted }] } } })
  // The same PDF can be added again because its text now comes from the converter and differs from
  // the stored one. The radicals are replaced on this path as well.
  expect(await read()).toContain('页见车门')
})

test('a text that is already in Knowledge is refused, but another one with the same title is not', async () => {
  const add = (source: IngestSource, wiki = 'default', attachments?: IngestAttachment[]) =>
    ingestDocument({ source, wiki, attachments })
  const invoices = [text('# Invoice\nMay: 40 €'), text('# Invoice\nJune: 40 €')]
  // Both pages are made at the same time and want the same name. The path is reserved in
  // pagesBeingWritten in the same step in which it is found free, so they can't both take it.
  const pages = await Promise.all(invoices.map((invoice) => add(invoice)))
  expect(pages.map(({ relPath }) => relPath)).toEqual(['raw/doc/invoice.md', 'raw/doc/invoice-2.md'])

  const copy = 'This looks identical to “Invoice” already in Knowledge — not added.'
  // The search covers all wikis, so a copy is refused even if it is meant for another one.
  await expect(add(invoices[0]!, 'work')).rejects.toThrow(copy)
  await add(file('plan.md', 'The plan'))
  await expect(add(text('The plan'))).rejects.toThrow('identical to “plan”')
  // This equals the title of a page, but not its text, so it is new.
  await add(text('plan'))
  // A text is new even if another page ends with it.
  await add(text('Two lines.\n\nThe fee is flat.'))
  await add(text('The fee is flat.'))

  const note = file('note.md', '---\ntags: [a]\n---\n\n# Rooms\n')
  await add(note)
  await expect(add(note)).rejects.toThrow('identical to “note”')
  // Two notes can differ in their properties alone.
  await add(file('note 2.md', '---\ntags: [b]\n---\n\n# Rooms\n'))

  // The second call can't rely on finding a page on disk, as the first may not have written it
  // yet. It is refused because the text is listed in textsBeingAdded.
  const twice = await Promise.allSettled([add(text('At once')), add(text('At once'))])
  expect(twice.map(({ status }) => status)).toEqual(['fulfilled', 'rejected'])
  // With attachments, the search for copies is skipped unless refusesCopies is set.
  await add(text('At once'), 'default', [{ dataUrl: 'data:image/png;base64,AAAA' }])
})

test('the user is told why a file can’t be read and what to do, and no files are left behind', async () => {
  mkdirSync(join(homedir(), 'plans.docx'))
  // A string has to occur somewhere in the message, while the patterns also fix where it starts or
  // ends.
  const refused: [IngestSource, RegExp | string][] = [
    [text(' \n'), 'Nothing to ingest — the text is empty.'],
    [{ kind: 'file', path: '' }, 'No file path given.'],
    [{ kind: 'file', path: join(homedir(), 'plans.docx') }, '“plans.docx” is a folder'],
    [file('empty.txt', '  \n'), 'The file is empty — nothing to ingest.'],
    [file('empty.pdf', ''), 'The file is empty — nothing to ingest.'],
    [file('empty.html', '<title>x</title>'), 'No text could be extracted from this web page.'],
    [file('a.epub', 'PK'), /^Couldn't read “a\.epub” — check that Ombrel's background service/],
    [file('film.ts', Buffer.alloc(2000, 'G@\x00\x11\xff\x01\xf3', 'latin1')), '“film.ts” holds no text'],
    [file('a.tar.gz', 'PK'), 'Unsupported file type ".gz" — PDF, Word'],
    [
      file('no.docx', 'hello'),
      /^Couldn't read this Word document: it is damaged, or something other than its name says — open “no\.docx” and save it/,
    ],
    [
      file('locked.xlsx', Buffer.from('d0cf11e0a1b11ae1', 'hex')),
      /^Couldn't read this spreadsheet: it is protected/,
    ],
    [
      file('bomb.pptx', zipFile({ 'ppt/slides/slide1.xml': Buffer.alloc(33 * 2 ** 20) })),
      /too large to read.*PDF of it$/,
    ],
    [
      file('no.pdf', 'hello'),
      /^Couldn't read this PDF: it is damaged, or something other.* — open “no\.pdf”/,
    ],
    [file('scan.pdf', pdf('(12)')), 'This PDF has no extractable text (scanned image?)'],
    [file('old.rtf', '{}'), /^Couldn't read this document: .* — open “old\.rtf”/],
  ]
  for (const [source, reason] of refused) {
    await expect(ingestDocument({ source, wiki: 'default' })).rejects.toThrow(reason)
  }
  // The name is checked before the source is read and before a path is built from it.
  await expect(ingestDocument({ source: text('x'), wiki: '../up' })).rejects.toThrow('Invalid wiki name')
  expect(readdirSync(join(homedir(), '.ombrel'))).not.toContain('wiki')
})

test('when a page can’t be stored, its pictures and the copy of the original file are deleted', async () => {
  // The getter runs while the pictures are being saved, when the page's name is already chosen and
  // the first picture written. The folder it makes is not empty, so the page can't replace it.
  // Returning undefined makes the attachment itself count as skipped.
  const attachments = [
    { dataUrl: 'data:image/png;base64,AAAA' },
    {
      get path() {
        // A folder appears in the place of the page just before it is written.
        mkdirSync(join(homedir(), '.ombrel/wiki/default/raw/doc/plan.md/x'), { recursive: true })
        return undefined
      },
    },
  ]
  const source = file('plan.txt', 'The plan')
  await expect(ingestDocument({ source, wiki: 'default', attachments })).rejects.toThrow("Couldn't save that")
  // Only what the getter made is left. A picture or a copy of "plan.txt" would show up here as a
  // path in "assets".
  expect(stored()).toEqual(['plan.md', 'plan.md/x'])
})

// A note about the origin counts after the last rule, or if it is the whole text, as in the second
// row. In the last row it stands before the rule and belongs to the user's text, so the result is
// "pasted".
test.each([
  ['Text\n---\nCaptured from a screenshot on 3 May', 'snap'],
  ['Captured from a screenshot', 'snap'],
  ['x\n\n---\nImported from a Claude Code session (a.jsonl).', 'ai-chat'],
  ['x\n---\nSaved from the clipboard', 'clipboard'],
  ['x\n---\nSource: the evening review', 'review'],
  ['x\n---\nSource: mail\n', 'chat'],
  ['Source: mail\n---\nmine', 'pasted'],
])('the text %j is recorded as "%s"', (written, via) => expect(captureVia(text(written))).toBe(via))

/** Returns a PDF with one page that has one line. */
function pdf(line: string, font = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>'): string {
  // The line is inserted as a PDF string with its own delimiters: parentheses for plain text, or
  // angle brackets for hexadecimal codes.
  const content = `BT /F1 12 Tf 20 100 Td ${line} Tj ET`
  // The position in this list decides the object's number: the first is 1, the font is 5. The
  // references such as "5 0 R" depend on this order.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 900 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    font,
  ]
  const body = objects.map((object, index) => `${index + 1} 0 obj${object}endobj\n`).join('')
  // There is no cross-reference table, so a reader has to find the objects by their "n 0 obj"
  // headers. Size is 6 because object 0 is counted besides the five above.
  return `%PDF-1.4\n${body}trailer<</Size 6/Root 1 0 R>>\n%%EOF`
}
