/*
 * Builds small zip archives in memory with `zipFile`, runs them through the Word, PowerPoint and
 * Excel readers and compares the result with the exact text expected. The XML holds little more
 * than the tags a case depends on, so the fragments aren't complete Office documents. Two later
 * tests are about limits: one calls `zipEntries` directly with bad archives, the other checks that
 * a workbook's output stays short. The tests share no state.
 */
import { expect, test } from 'vitest'
import { zipFile } from '../../../testing/zip-file.ts'
import { extractDocxText, extractPptxText } from './office-text.ts'
import { extractXlsxText } from './workbook-text.ts'
import { zipEntries } from './zip-entries.ts'

test('the text of a Word file is what people see in Word', () => {
  const xml = `<w:document><w:body>
    <w:p><w:pPr><w:tabs><w:tab w:val="left" w:pos="720"/></w:tabs></w:pPr><w:r><w:t>Plan &amp;amp; cost</w:t></w:r></w:p>
    <w:p><w:r><w:t>A</w:t><w:tab/><w:t>B</w:t><w:br/><w:t>2026</w:t><w:noBreakHyphen/><w:t>27 &#99999999; 中文</w:t></w:r></w:p>
    <w:p><w:del><w:r><w:delText>thrown away</w:delText></w:r></w:del>
      <w:r><w:instrText>PAGEREF _Toc1</w:instrText></w:r>
      <mc:AlternateContent><mc:Choice><wp:posOffset>914400</wp:posOffset><w:t>box</w:t></mc:Choice>
      <mc:Fallback><w:t>box</w:t></mc:Fallback></mc:AlternateContent></w:p>
    <w:p/><w:p></w:p><w:p></w:p><w:p></w:p><w:p><w:r><w:t>end</w:t></w:r></w:p>
  </w:body></w:document>`
  // Entities are decoded once, so "&amp;amp;" becomes "&amp;", and a number beyond Unicode stays
  // as written. "box" appears once because the content of `Fallback` is skipped.
  expect(extractDocxText(zipFile({ 'word/document.xml': xml }))).toBe(
    'Plan &amp; cost\nA\tB\n2026-27 &#99999999; 中文\nbox\n\nend',
  )
  expect(() => extractDocxText(zipFile({ 'a.xml': '' }))).toThrow('word/document.xml not found')
})

test('the text of a Word file contains its footnotes, and a line for each row of a table', () => {
  const cell = (...lines: string[]) =>
    `<w:tc>${lines.map((line) => `<w:p><w:r><w:t>${line}</w:t></w:r></w:p>`).join('')}</w:tc>`
  // `gridSpan` makes "Both" cover two columns, so two tabs follow it and "x" stays in the third
  // column, below "Role".
  const xml = `<w:p><w:r><w:t>40 euros</w:t></w:r><w:r><w:footnoteReference w:id="2"/></w:r><w:r><w:t> a month</w:t></w:r>
    <w:r><w:endnoteReference w:id="2"/></w:r></w:p>
    <w:tbl><w:tr>${cell('Name')}${cell('')}${cell('Role')}</w:tr><w:tr>${cell('Ann', 'Lee')}${cell('40')}${cell('')}</w:tr>
    <w:tr><w:tc><w:tcPr><w:gridSpan w:val="2"/></w:tcPr><w:p><w:r><w:t>Both</w:t></w:r></w:p></w:tc>${cell('x')}</w:tr></w:tbl>
    <w:p><w:r><w:t>end</w:t></w:r></w:p>`
  // The separator with id 0 has no reference in the text, so it must not show up in the result.
  const notes = (kind: string, text: string) =>
    `<w:${kind}s><w:${kind} w:id="0" w:type="separator"><w:p/></w:${kind}><w:${kind} w:id="2"><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:${kind}></w:${kind}s>`
  const file = zipFile({
    'word/document2.xml': xml,
    'word/footnotes.xml': notes('footnote', 'Without taxes.'),
    'word/endnotes.xml': notes('endnote', 'As of May.'),
  })
  // Both notes have the id 2 but come from different parts, so each kind needs its own map. The
  // numbers follow the order of the references. Only the last tab of a row is dropped: the one
  // left after "40" stands for the empty third cell.
  expect(extractDocxText(file)).toBe(
    '40 euros[1] a month[2]\nName\t\tRole\nAnn Lee\t40\t\nBoth\t\tx\nend\n[1] Without taxes.\n[2] As of May.',
  )
})

test('slides are in the right order, each with its own notes', () => {
  const shape = (text: string) =>
    `<p:sld><a:p><a:r><a:t>${text}</a:t></a:r></a:p><p:timing><p:attrName>style.visibility</p:attrName></p:timing></p:sld>`
  const slides = { 10: 'ten', 2: 'two', 1: '&lt;intro&gt;' }
  const parts = Object.fromEntries(
    Object.entries(slides).map(([number, text]) => [`ppt/slides/slide${number}.xml`, shape(text)]),
  )
  const links =
    '<Relationships><Relationship Id="rId1" Target="../notesSlides/notesSlide1.xml"/></Relationships>'
  // Slide 1 has links but none to notes, so it gets none, although a notesSlide1 exists. Slide 2
  // has no links file, so its own number decides. Slide 10 is linked to notesSlide1.
  const text = extractPptxText(
    zipFile({
      ...parts,
      'ppt/slides/_rels/slide1.xml.rels': '<Relationships/>',
      'ppt/slides/_rels/slide10.xml.rels': links,
      'ppt/notesSlides/notesSlide1.xml': shape('say thanks'),
      'ppt/notesSlides/notesSlide2.xml': shape('by number'),
    }),
  )
  expect(text).toBe(
    '## Slide 1\n<intro>\n\n## Slide 2\ntwo\n\nNotes: by number\n\n## Slide 10\nten\n\nNotes: say thanks',
  )
  expect(() => extractPptxText(zipFile({}))).toThrow('no slides found')
})

test('the text of a workbook contains the names of the sheets, the rows and the empty cells', () => {
  const text = extractXlsxText(
    zipFile({
      'xl/workbook.xml':
        '<sheets><sheet name="Chart" r:id="rId1"/><sheet name="R&amp;D" r:id="rId2"/><sheet name="Costs" r:id="rId3"/></sheets>',
      'xl/_rels/workbook.xml.rels': `<R><Relationship Id="rId1" Target="chartsheets/sheet1.xml"/>
        <Relationship Id="rId2" Target="worksheets/sheet1.xml"/><Relationship Id="rId3" Target="/xl/worksheets/sheet2.xml"/></R>`,
      'xl/sharedStrings.xml':
        '<sst><si><r><t>To</t></r><r><t>tal</t></r><rPh><t>トータル</t></rPh></si><si><t/></si></sst>',
      'xl/worksheets/sheet1.xml': `<row><c t="s"><v>0</v></c><c t="inlineStr"><is><t>in
        line</t></is></c><c r="C1"/><c><f>1+1</f><v>2</v></c><c t="s"><v>99</v></c></row><row/><row><c t="s"><v>1</v></c></row>`,
      'xl/worksheets/sheet2.xml': '<row><c><v>7</v></c></row>',
    }),
  )
  // The file sheet1.xml is named "R&D", not "Chart", because the links decide. The text index 99
  // doesn't exist and gives an empty cell. The last row has only an empty text and is left out.
  expect(text).toBe('## R&D\nTotal\tin line\t\t2\t\n\n## Costs\n7')
  expect(() => extractXlsxText(zipFile({ 'xl/worksheets/sheet1.xml': '<row/>' }))).toThrow('no cell data')
})

// Letters in quotes or brackets, as in "days: " and [Red], must not turn a number into a date. The
// 0.0001 in 1.5001 days is 8.64 seconds, which rounds to 9.
test.each([
  ['General', '0.30000000000000004', '0.3'],
  ['0.0%', '0.125', '12.5%'],
  ['yyyy\\-mm\\-dd', '46303', '2026-10-08'],
  ['[$-407]d. mmmm yyyy;@', '59', '1900-02-28'],
  ['hh:mm', '0.604166666666667', '14:30'],
  ['d&quot;. at &quot;mmm h:mm', '46303.3784722222', '2026-10-08 09:05'],
  ['[h]:mm:ss', '1.5001', '36:00:09'],
  ['&quot;days: &quot;0', '7', '7'],
  ['[Red]0.00', '7.5', '7.5'],
])('a cell with the format %s and the value %s shows %s', (format, value, shown) => {
  // A cell's `s` counts only the entries in `cellXfs`. If the one in `cellStyleXfs` counted too,
  // s="1" would get the format 0 instead of 164.
  const styles = `<numFmts><numFmt numFmtId="164" formatCode="${format}"/></numFmts>
    <cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="164"/><xf numFmtId="14"/></cellXfs>`
  const sheet = `<row><c r="B1" s="1"><v>${value}</v></c><c r="E1" s="2"><v>1</v></c><c r="F1" t="b"><v>1</v></c></row>`
  const file = zipFile({ 'xl/styles.xml': styles, 'xl/worksheets/sheet1.xml': sheet })
  // The empty cells between them are missing in the file, as Excel writes it.
  expect(extractXlsxText(file)).toBe(`## Sheet 1\n\t${shown}\t\t\t1900-01-01\tTRUE`)
})

test('an archive is refused if it is damaged, too large when unpacked, or something else', () => {
  const all = () => true
  const bomb = zipFile({ 'word/document.xml': Buffer.alloc(33 * 2 ** 20, 'a') })
  // Each of the three buffers is below the 32 MiB for one entry, but together they are 93 MiB,
  // above the total of 64.
  const tooMuchTogether = zipFile({
    a: bomb,
    b: Buffer.alloc(31 * 2 ** 20),
    c: Buffer.alloc(31 * 2 ** 20),
    d: Buffer.alloc(31 * 2 ** 20),
  })
  expect(() => zipEntries(Buffer.from('%PDF-1.7'), all)).toThrow('something-else')
  expect(() => zipEntries(bomb, all)).toThrow('too-large')
  expect(() => zipEntries(tooMuchTogether, all)).toThrow('too-large')
  // Entries that aren't wanted are skipped before unpacking, so they don't count towards the
  // total.
  expect(
    zipEntries(tooMuchTogether, (name) => name === 'a')
      .get('a')
      ?.equals(bomb),
  ).toBe(true)

  const broken = zipFile({ a: 'text' })
  // Counts back over the end record (22 bytes) and the only file header (46 bytes and the name
  // "a") to its field at 42, the place of the content. The new place is far behind the end of the
  // archive, so reading there throws. 0xffffffff would be taken for ZIP64 instead.
  broken.writeUInt32LE(0x7fffffff, broken.length - 22 - 47 + 42)
  expect(() => zipEntries(broken, all)).toThrow('damaged')
})

test('a workbook in which many cells repeat one long text doesn’t fill the memory', () => {
  const cells = '<row><c t="s"><v>0</v></c></row>'.repeat(100_000)
  const shared = `<si><t>${'word '.repeat(100_000)}</t></si>`
  const file = zipFile({ 'xl/sharedStrings.xml': shared, 'xl/worksheets/sheet1.xml': cells })
  // The text has 500,000 characters, so reading stops after two rows, once the count passes
  // 1,000,000. All rows together would have 50 billion.
  expect(extractXlsxText(file).length).toBeLessThan(3_000_000)
})
