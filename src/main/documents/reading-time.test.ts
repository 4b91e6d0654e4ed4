/*
 * Runs the readers of documents, chats and web pages on texts that `testReadingTime` hands in.
 * Each entry names a kind of input and turns the text into the results of several calls, so that
 * one text reaches several parsers, or several places within one format. For Office files, the
 * text is first zipped into the parts that the readers look for.
 */
import { withoutBlankLines } from '../../shared/text.ts'
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { zipFile } from '../../testing/zip-file.ts'
import { dialogueOf, previewOf } from './ai-chats/dialogue.ts'
import { firstLine } from './distill.ts'
import { captureVia, isPageWithText } from './document-page.ts'
import { extractHtmlText } from './formats/bundled-page.ts'
import { decodeWebPage, possibleTexts } from './formats/legacy-encodings.ts'
import { extractDocxText } from './formats/office-text.ts'
import { plainText } from './formats/plain-text.ts'
import { proseFromSource } from './formats/prose-in-code.ts'
import { extractXlsxText } from './formats/workbook-text.ts'

// Where the text lands matters: in a tag or title that is never closed, in an attribute, or after
// 3000 table cells left open, a search for the missing end can have far to go. In Latin-1, é is
// the single byte 0xE9, which is not valid UTF-8 before ASCII.
testReadingTime({
  'an Office file': (text) => [
    extractDocxText(zipFile({ 'word/document.xml': text, 'word/footnotes.xml': `<footnote ${text}` })),
    extractDocxText(zipFile({ 'word/document.xml': '<tc><p><t>a</t></p>'.repeat(3000) + text })),
    extractXlsxText(
      zipFile({
        'xl/styles.xml': `<numFmt formatCode="${text}"/>${text}`,
        'xl/workbook.xml': `<workbookPr ${text}`,
        'xl/worksheets/sheet1.xml': `<row><c><v>1</v></c></row>${text}`,
      }),
    ),
  ],
  'an AI chat': (text) => [
    previewOf(text),
    dialogueOf(
      [text, 'a'.repeat(300)].map((text) => ({ isUser: true, text })),
      'chat',
    ),
  ],
  'a web page': (text) => [extractHtmlText(text), extractHtmlText(`<title>${text}`)],
  'a file of another program': (text) => [
    decodeWebPage(Buffer.from(text)),
    plainText(Buffer.from(text, 'latin1')),
    possibleTexts(Buffer.from(`é${text}`, 'latin1')),
  ],
  'the prose of a script': (text) => [proseFromSource(text), proseFromSource(`<p>${text}<`)],
  'a document': (text) => [
    firstLine(text),
    withoutBlankLines(text),
    captureVia({ kind: 'text', text }),
    isPageWithText({ front: '', text: 'a' }, `${text}\n\na\n`),
  ],
})
