/*
 * Hands the functions with which the renderer reads text to `testReadingTime`, each under the name
 * of what it reads. An entry takes one text and passes it on, either as it is or set into the
 * surroundings that a particular reader looks for, such as a table row or the head of a page.
 * Where several functions read the same kind of text, one entry calls them all.
 */
import type { KnowledgeEntity } from '../src/shared/contract/wiki.ts'
import { testReadingTime } from '../src/testing/hostile-texts.ts'
import { friendlyError } from './app/error-text.ts'
import { splitReply } from './chat/conversation/split-reply.ts'
import { fuzzyScore } from './knowledge/jump/jump-targets.ts'
import { readerBody, readPage } from './knowledge/page/page-text.ts'
import { isQuestionLine } from './live/question-line.ts'
import { tailOfQuestion, withRefs } from './live/questions/answer-refs.ts'
import { boldFigures } from './markdown/bold-figures.ts'
import { parseSpec } from './markdown/charts/chart-spec.ts'
import { splitKeyFigures } from './markdown/key-figures.ts'
import { autoLinkEntities, linkCitations } from './markdown/links/add-links.ts'
import { besidePage, readLink, remoteAddress } from './markdown/links/link-target.ts'
import { piecesOf } from './markdown/long-text-pieces.ts'
import { readMarkdown } from './markdown/read-markdown.ts'
import { readPlainText } from './markdown/read-plain-text.ts'
import { snippetText } from './markdown/snippet-text.ts'
import { linesOf, markdownOf } from './meetings/page/editing/summary-lines.ts'
import { screenTextBody, screenTextPreview } from './meetings/page/transcript/on-screen-text.ts'
import { highlightText } from './meetings/page/transcript/transcript-text.ts'
import { installFakeCore } from './testing/fake-core.ts'
import { startLabel } from './transcript/segment-times.ts'

/**
 * The two modules below are imported only after the fake core is there; static imports would be
 * evaluated before this line.
 */
const { answers } = installFakeCore({})
const { loadPreview } = await import('./markdown/links/page-preview.ts')
const { readChip } = await import('./chat/conversation/chips.tsx')

/**
 * The aliases are short and in two scripts, so that `autoLinkEntities` has both Latin and Chinese
 * names to look for.
 */
const ann: KnowledgeEntity = {
  wiki: 'work',
  relPath: 'people/ann.md',
  name: 'Ann',
  aliases: ['aa', '中中'],
  kind: 'person',
}
const assetBase = { wiki: 'work', dir: 'people' }
/**
 * Counts the previews, so that each text is read under a path of its own.
 */
let previewed = 0

// Some entries chain functions, so that a later one gets the output of an earlier one: a summary
// goes through `linkCitations`, then `readMarkdown`, then `boldFigures`. Chips are read bare and
// after two openings, `[connect:` and `[setup]`.
testReadingTime({
  'a page': readMarkdown,
  'a long page': piecesOf,
  'a table': (text) => readMarkdown(`[^a]: b\n\n|a|\n|-|\n|${text}`),
  'a summary': (text) => boldFigures(readMarkdown(`> - ${linkCitations(text)}`)),
  'a summary in its editor': (text) => [text, `- **${text}`].map((written) => markdownOf(linesOf(written))),
  'a text with links': (text) => autoLinkEntities(text, [ann]),
  'a text that is no Markdown': readPlainText,
  'a link': (text) => [readLink(text, assetBase), remoteAddress(text), besidePage(assetBase, text)],
  'the preview of a page': (text) => {
    // The answer has to be replaced before `loadPreview` asks for the page. The paths run "1.md",
    // "2.md" and so on, so a preview remembered by its path could not stand in for reading the new
    // text.
    answers['wiki:read'] = () => ({ content: text })
    previewed += 1
    return loadPreview({ kind: 'page', wiki: 'work', relPath: `${previewed}.md` })
  },
  'a page in the reader': (text) => [
    readPage(`---\n${text}\n---\n`),
    readerBody(text, { title: text }, true),
    fuzzyScore(text, 'ab ('),
  ],
  'what a search found': snippetText,
  'a chart': (text) => parseSpec(text, 'en'),
  'a reply': (text) => [splitReply(text), [text, `[connect:${text}`, `[setup]${text}`].map(readChip)],
  'the text of a screen': (text) => [screenTextPreview(text, 'en'), screenTextBody(text)],
  'a transcript': (text) => [highlightText(text, ['a', 'b']), startLabel(text)],
  'what was said': (text) => [isQuestionLine(text), isQuestionLine(`吗${text}a`)],
  'key figures': splitKeyFigures,
  'an answer in a meeting': (text) => [withRefs(`a\nSOURCES: ${text}`, [], []), tailOfQuestion(text)],
  'a failure': (text) => friendlyError(text, ''),
})
