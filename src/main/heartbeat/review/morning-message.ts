// Words what the user reads about their day on a later one.

import { counted } from '../../../shared/counts.ts'
import { shortDateIn } from '../../../shared/dates/day-labels.ts'
import { atLocal, partOfDay } from '../../../shared/dates/days.ts'
import type { InterfaceLanguage } from '../../../shared/interface-language.ts'
import { rewords } from '../../../shared/words/terms.ts'
import { takeChips } from '../../chat/chips.ts'
import { escapeMarkdown } from '../../chat/escape-markdown.ts'
import type { CarriedReview, PendingReview, SavedPage } from '../heartbeat-state.ts'

/**
 * Holds for the chips of the answers and the noted steps together.
 */
const MOST_CHIPS = 2

const WORDS = {
  en: {
    marker: (day: string) => `🌙 ${day} · evening review`,
    greetings: { morning: 'Good morning.', afternoon: 'Good afternoon.', evening: 'Good evening.' },
    title: (title: string) => `“${title}”`,
    between: ', ',
    afterGreeting: ' ',
    saved: (day: string, count: number, titles: string, isLate: boolean) =>
      `I went ${isLate ? 'back ' : ''}through ${day} and saved ${counted(count, 'note')} to Knowledge: ${titles} — searchable whenever you need ${count === 1 ? 'it' : 'them'}.`,
    oneThing: 'One thing worth a look:',
    twoThings: 'Two things worth a look:',
    earlier: (day: string) => `Also from ${day}, which I didn't get to show you:`,
    closing: (day: string) => `Also, something from ${day} worth a look:`,
    // With `isFirst`, no answer stands before this sentence, so it needs its own "Also, " to
    // follow on from the message above it. Otherwise the `closing` line has said that already.
    closingSaved: (day: string, count: number, titles: string, isFirst: boolean) =>
      `${isFirst ? 'Also, ' : ''}I went through ${day} and saved ${counted(count, 'note')} to Knowledge: ${titles}.`,
  },
  zh: {
    marker: (day: string) => `🌙 ${day}的整理`,
    greetings: { morning: '早上好。', afternoon: '下午好。', evening: '晚上好。' },
    title: (title: string) => `「${title}」`,
    between: '',
    afterGreeting: '',
    saved: (day: string, count: number, titles: string, isLate: boolean) =>
      `我${isLate ? '回头' : ''}把${day}的东西理了一遍，存了 ${count} 条进知识库：${titles}，回头搜就有。`,
    oneThing: '留了一件事给你：',
    twoThings: '留了两件事给你：',
    earlier: (day: string) => `还有${day}的，之前没来得及给你：`,
    closing: (day: string) => `另外，${day}还留了件事给你：`,
    closingSaved: (day: string, count: number, titles: string, isFirst: boolean) =>
      `${isFirst ? '另外，' : ''}${day}的东西我理过了，存了 ${count} 条进知识库：${titles}。`,
  },
}

const languageOf = ({ zh }: PendingReview): InterfaceLanguage => (zh ? 'zh' : 'en')
/**
 * The chips are cut out, since they are shown apart from the text. If only white space is left,
 * the result is '', which the callers take for a review without answers.
 */
const bodyOf = ({ message }: CarriedReview) => takeChips(message).text.trim()

interface MorningMessage {
  marker: string
  text: string
  /** Each begins with ">>> ". */
  chips: string[]
}

/**
 * Puts the message together from blocks with a blank line between them: the greeting with the
 * newly saved pages, the answers under their lead-in, then each carried review under its own day.
 * For two saved pages and one answer, that makes three blocks: greeting and pages, "One thing
 * worth a look:", and the answer.
 */
export function morningMessage(pending: PendingReview): MorningMessage {
  const language = languageOf(pending)
  const words = WORDS[language]
  const dayOf = ({ day }: CarriedReview) => shortDateIn(language, atLocal(day))
  // Gives '' when no page was saved, so that the blocks below can leave the sentence out. Carried
  // reviews are always told as late, the newest one only if it was a catch-up.
  const saved = (review: CarriedReview, isLate: boolean) => {
    const { imported } = review
    return imported.length > 0
      ? words.saved(dayOf(review), imported.length, titlesOf(imported, language), isLate)
      : ''
  }
  // Goes by the hour of this call and not by the reviewed day. That is why `deliverAnswers` has a
  // queued message worded again once the part of the day has changed.
  const greeting = words.greetings[partOfDay(new Date().getHours())]
  const own = saved(pending, pending.catchUp === true)
  const body = bodyOf(pending)
  const blocks = [
    own ? greeting + words.afterGreeting + own : greeting,
    ...(body ? [hasTwo(pending, body) ? words.twoThings : words.oneThing, body] : []),
    ...(pending.carried ?? []).flatMap((earlier) => [
      [words.earlier(dayOf(earlier)), saved(earlier, true)].filter(Boolean).join('\n'),
      bodyOf(earlier),
    ]),
  ]
  // Only the newest review offers chips, and only if it has a body. The chips of carried reviews
  // are cut from their text and not offered.
  return {
    marker: words.marker(dayOf(pending)),
    text: blocks.filter(Boolean).join('\n\n'),
    chips: body ? chipsOf(pending).map((chip) => `>>> ${chip}`) : [],
  }
}

/** Two next steps with this share of common words are the same, unless they name different people, days or numbers. */
const SAME_STEP = 0.7

/** The next steps that the answers offer and then, if there is room, those that were noted with the questions. */
function chipsOf({ message, questions }: PendingReview): string[] {
  const chips = [...takeChips(message).chips]
  // `refresh` holds a step without the mark, so it gets one here for `takeChips` to recognise it.
  const noted = questions.flatMap(({ refresh }) => (refresh ? takeChips(`>>> ${refresh}`).chips : []))
  for (const chip of noted) {
    // Compares with the list as it grows, so noted steps are also checked against each other. If
    // the answers offer A and the notes hold A, B and C, all of them different steps, the list
    // becomes A, B, C and the cut leaves A and B.
    if (!chips.includes(chip) && !chips.some(rewords(chip, SAME_STEP))) chips.push(chip)
  }
  return chips.slice(0, MOST_CHIPS)
}

function hasTwo({ questions }: PendingReview, body: string): boolean {
  // The questions count only if the body has no numbered heading at all. Two questions with one
  // heading in the answer give 1, so "One thing"; two questions without headings give 2.
  return (countHeadings(body) || questions.length) > 1
}

/** Each answer has a bold heading with a number. */
export function countHeadings(message: string): number {
  // `m` lets `^` match at each line, and `match` returns null when nothing fits, hence the 0.
  // `checkAgain` compares two of these counts to see whether a new reply is complete, so the
  // pattern has to fit the headings that the answers use.
  return message.match(/^\*\*\d+\./gm)?.length ?? 0
}

/** Words the review in short, for the end of another message. Null if it has too much to tell for that. */
export function closingLines(pending: PendingReview): string[] | null {
  const { carried = [], imported } = pending
  // Answers of earlier days would each need a lead-in of their own. Carried reviews that only
  // saved pages don't stand in the way, as their pages join the list below.
  if (carried.some(({ message }) => message.trim())) return null
  const language = languageOf(pending)
  const words = WORDS[language]
  const day = shortDateIn(language, atLocal(pending.day))
  const body = bodyOf(pending)
  const pages = [...imported, ...carried.flatMap((earlier) => earlier.imported)]
  const titles = titlesOf(pages, language)
  const blocks = [
    ...(body ? [`${words.closing(day)}\n\n${body}`] : []),
    ...(pages.length > 0 ? [words.closingSaved(day, pages.length, titles, !body)] : []),
  ]
  // Split again after joining, so that each element is a single line; the blank lines between
  // blocks become empty elements.
  return blocks.join('\n\n').split('\n')
}

function titlesOf(pages: SavedPage[], language: InterfaceLanguage): string {
  const words = WORDS[language]
  // Titles are escaped, or signs such as `*` in them would format the message. Two titles read
  // “A”, “B” in English and 「A」「B」 in Chinese, where the brackets are enough to part them.
  return pages.map(({ title }) => words.title(escapeMarkdown(title))).join(words.between)
}
