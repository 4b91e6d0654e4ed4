// The pages that the assistant has saved in the chat. It may change these, and no others.

import type { PagePlace, WikiPageMeta } from '../../../shared/contract/wiki.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { isFromOthers, pageKey, samePage } from '../../../shared/knowledge/page-place.ts'
import { lowerCase } from '../../../shared/text.ts'
import { tellsApart } from '../../../shared/words/particulars.ts'
import { likenessOf, terms } from '../../../shared/words/terms.ts'
import { theOneCalled } from '../../../shared/words/the-one-called.ts'
import type { Marks } from '../../chat/marks.ts'
import { changePage } from '../../knowledge/change-pages.ts'
import { changeFront, withProperty } from '../../knowledge/edit-front-matter.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { readWikiPage } from '../../knowledge/pages.ts'
import { linesWithout, newWordsIn, partIn, whatIsGone } from '../../memory/kept-words.ts'
import { did, didNot, type Question, type ToolResult } from '../tool.ts'
import { markStored, marksOfText, mayBeMisled, repeatsContext } from '../trust/others-words.ts'
import { isMentioned, isTyped } from '../trust/own-words.ts'
import type { Turn } from '../turn.ts'

export const isSavedInChat = ({ via }: WikiPageMeta) => via === 'chat'

export async function findSavedPage(wanted: string): Promise<WikiPageMeta | null> {
  const pages = (await listWikiPages()).filter(isSavedInChat)
  const nameOf = ({ title }: WikiPageMeta) => title
  return pages.find((page) => pageKey(page) === wanted) ?? theOneCalled(wanted, pages, { nameOf })
}

/** A page with a change in it has this share of its words in common with what it was. */
const MOSTLY_THE_SAME = 0.5
/** Fewer words are alike by chance. */
const FEWEST_WORDS = 5

/**
 * The page that says mostly the same as a text. The model may give a changed page another title, but the contacts of two people are two
 * pages. What others have written on a page would keep the user's mails waiting, so such pages are left out.
 */
export async function savedPageLike(title: string, given: string): Promise<WikiPageMeta | null> {
  const words = new Set(terms(given))
  if (words.size < FEWEST_WORDS) return null
  const isApart = tellsApart(title)
  for (const page of await listWikiPages()) {
    if (!isSavedInChat(page) || isFromOthers(page) || isApart(page.title)) continue
    const text = saidOn(page, await bodyOf(page))
    if (likenessOf(words, new Set(terms(text))) >= MOSTLY_THE_SAME) return page
  }
  return null
}

const bodyOf = async ({ wiki, relPath }: PagePlace) =>
  splitFrontmatter((await readWikiPage(wiki, relPath)).content).body.trim()

const PICTURE = /^!\[[^\]\n]*\]\(assets\/[^)\n]*\)$/gm

/** What a change could take from a page. Its title and its pictures stay in any case. */
const saidOn = ({ title }: WikiPageMeta, body: string) =>
  withoutTitle(body.replace(PICTURE, '').trim(), title)

/** Shows the model what a page says now, so that it can change it. */
export async function showPage(page: WikiPageMeta, turn: Turn): Promise<string> {
  const { title, wiki, relPath } = page
  const text = await bodyOf(page)
  turn.pages.push({ title, wiki, relPath, words: text })
  markStored(turn, [page])
  return `The page says now:\n${text}`
}

/**
 * A page keeps no earlier versions, so a change waits until the user has seen it if it leaves out most of the page, or any line that they
 * haven't spoken of. Once the model has read what others have written or said, so does any but an addition, unless the user has typed it.
 */
export async function asksToCut(wanted: string, text: string, turn: Turn): Promise<Question | null> {
  const page = await findSavedPage(wanted)
  if (!page) return wanted ? { text: notSaved(wanted) } : null
  if (!text) return { text: 'NOT changed: only the user can delete a page, in Knowledge. Tell them so.' }
  const body = await bodyOf(page)
  const before = saidOn(page, body)
  const hasRead = turn.pages.some((read) => samePage(read, page) && read.words.trim() === body)
  // The model may no longer see the page that it has saved, and the user may have changed it, also while a card was waiting.
  if (!hasRead && linesWithout(before, text).length > 0)
    return { text: `${NOT_SEEN} ${await showPage(page, turn)}` }
  return changesUnasked(before, text, turn) ? { about: aboutPage(page), text: HELD } : null
}

const notSaved = (wanted: string) =>
  `No page that you have saved is called "${wanted}", or more than one. The user's other pages are theirs to edit: tell them what to change.`

const aboutPage = (page: PagePlace) => `the page ${pageKey(page)}`

const NOT_SEEN =
  'Not changed yet, so that nothing gets lost. Call this again with the whole text that follows, and the change in it.'
const HELD =
  'HELD — the page is not changed yet, since a part of what it says would be gone or changed. If that was not asked for, call this again with the whole text and the change in it. Otherwise say in one sentence what goes: the user sees the new text on a card below your reply, with a button to approve it.'

/** A text with a smaller part of its words is gone, and not only changed. Of a page with few words, the user may have named them all. */
const LEAST_KEPT = 0.5
const FEW_WORDS = 10

/** Whether most of a text goes, or a line that the user hasn't mentioned, or one gets words that others may have suggested. */
function changesUnasked(before: string, after: string, turn: Turn): boolean {
  const partKept = partIn(after)
  if (terms(before).length > FEW_WORDS && partKept(before) < LEAST_KEPT) return true
  // A changed line may well have a name that also stands among the open items of a meeting.
  const added = newWordsIn(after.replace(/\[x\]/gi, '[ ]'), before)
  const isMisled = mayBeMisled(turn)
  // "Can you make it 12 g?" says it, too.
  const said = turn.said.map((words) => words.replace(/[?？]/g, '.'))
  const isSuggested = added !== '' && (isMisled ? !isTyped(added, { said }) : repeatsContext(added, turn))
  // "Make it 7:00" names no line, so one that only changes may do so as long as nobody could have misled the model. What stands below each day
  // of a plan doesn't change if it goes from one of them, and a whole paragraph says more than what the user has spoken of.
  const kept = new Set(after.split('\n'))
  const newest = { said: turn.said.slice(-1) }
  const mayChange = (line: string) =>
    (!isMisled && !kept.has(line) && partKept(line) >= LEAST_KEPT) ||
    (terms(line).length <= FEW_WORDS && isMentioned(line, newest))
  return linesWithout(before, after).some((line) => isSuggested || !mayChange(line))
}

/** What a change takes from a page, for its card. */
export async function goneFromPage(wanted: string, text: string): Promise<string> {
  const page = await findSavedPage(wanted)
  return page ? linesWithout(saidOn(page, await bodyOf(page)), text).join('\n') : ''
}

export async function replacePage(wanted: string, text: string, turn: Turn): Promise<ToolResult> {
  const page = await findSavedPage(wanted)
  if (!page) return didNot(notSaved(wanted))
  const { wiki, relPath, title } = page
  const body = await bodyOf(page)
  const pictures = (body.match(PICTURE) ?? []).filter((picture) => !text.includes(picture))
  const written = [`# ${title}`, pictures.join('\n'), withoutTitle(text, title)].filter(Boolean).join('\n\n')
  const news = newWordsIn(text, body)
  const marks = Object.entries(marksOfPage(news && !isTyped(news, turn) ? text : '', turn)).filter(
    ([, isSet]) => isSet,
  )
  const withMarks = (front: string) => marks.reduce((all, [mark]) => withProperty(all, mark, 'true'), front)
  const change = (page: string) => `${splitFrontmatter(changeFront(page, withMarks)).head}\n${written}\n`
  changePage({ wiki, relPath, change })
  // A hurried model may have left something out before, which then waited for the user.
  turn.held.delete(aboutPage(page))
  return did(`Changed the page "${title}", ${pageKey(page)}.${whatIsGone(body, written)}`)
}

/** The title stands above the text anyway. */
export function withoutTitle(text: string, title: string): string {
  const [first = '', ...rest] = text.split('\n')
  return lowerCase(first.replace(/^# +/, '# ')) === `# ${lowerCase(title)}` ? rest.join('\n').trim() : text
}

/** A picture that the user has attached is theirs to keep, like one that they import. */
export function marksOfPage(text: string, turn: Turn): Marks {
  const isOfPicture = turn.images.length > 0 && turn.serverWords.size === 0
  return marksOfText(text, isOfPicture ? { ...turn, othersWords: false } : turn)
}
