// Answers the requests with which a meeting is handed off to the assistant: to write a summary to share or an email, to name
// the next steps, or to find out what else is known.

import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { dueDate } from '../../../src/shared/dates/due-dates.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { textForOthers } from '../../../src/shared/meetings/own-notes.ts'
import { stripAnchors } from '../../../src/shared/meetings/summary-anchors.ts'
import { upper } from '../answers/wording.ts'
import { from, sectionsOf, tasksFrom, withMeeting } from './meetings.ts'
import { call, type Move, resultOf } from './move.ts'
import { askForOpen, notYetIn, openMatters } from './open-matters.ts'
import type { Talk } from './talk.ts'

/** Like `withMeeting`, for what can't be made of a transcript alone. */
const withSummary = (answer: (meeting: string, talk: Talk) => Move) =>
  withMeeting((meeting, talk) =>
    /^## Transcript/m.test(meeting)
      ? textIn(talk.language, {
          en: "That meeting has no summary yet, which I need for this. It is written soon after the meeting's end.",
          zh: '这个会还没有纪要，我得照着纪要来。会议结束后不久就会写好。',
        })
      : answer(meeting, talk),
  )

/** What other people may read of a meeting, since all of this can be sent to them. */
function knownFrom(notes: string) {
  // The tasks and the sections are both taken from what textForOthers returns. Reading either from
  // notes directly would put whatever that function leaves out into a message for others.
  const meeting = textForOthers(notes)
  const sections = sectionsOf(meeting)
  // The heading only has to begin with one of these words. Of that section, just the lines that
  // begin with "- " count as decisions, whereas the summary is the first section whatever its
  // heading.
  const decided = sections.find(({ heading }) => /^(?:Decisions|决定)/.test(heading))
  return {
    ...tasksFrom(meeting),
    summary: sections[0]?.text ?? '',
    decisions: decided?.text.match(/^- .*/gm) ?? [],
  }
}

/**
 * Builds Markdown that can be pasted elsewhere: title, summary, decisions, then a table of
 * everybody's tasks.
 */
export const summaryToShare = withSummary((meeting, { language }) => {
  const { title, summary, decisions, own, others } = knownFrom(meeting)
  const [decided, who, what, due, me] = textIn(language, {
    en: ['Decisions', 'Owner', 'Item', 'Due', 'Me'],
    zh: ['决定', '负责人', '事项', '截止日期', '我'],
  })
  // Each row is a pair of owner and item, after slice(2) has cut the list mark. The capturing
  // group keeps the rest of the line in the split: "Ben: send the draft: v2" gives "Ben", "send
  // the draft: v2" and an empty string, which is ignored. A line without a colon gives one
  // element, so its item falls back to an empty string below.
  const rows = [
    ...own.map((line) => [me, line.slice(2)]),
    // Only the first colon separates the name.
    ...others.map((line) => line.slice(2).split(/[:：] ?(.*)/)),
  ]
  // Finds the due date in the wording of the item itself. An item that names no day gets an empty
  // cell, so that the row keeps its three columns.
  const dayOf = (item: string) => {
    const day = dueDate(item)?.date
    return day ? shortDateIn(language, `${day}T00:00`) : ''
  }
  // Parts that are false or empty drop out before the join, so a meeting without decisions or
  // tasks leaves no bare heading. The table's own lines are joined with single line breaks, since
  // a blank line would end the table.
  return [
    `**${title}**`,
    summary,
    decisions.length > 0 && `**${decided}**\n\n${decisions.join('\n')}`,
    rows.length > 0 &&
      [
        `| ${who} | ${what} | ${due} |`,
        '| --- | --- | --- |',
        ...rows.map(([one, item = '']) => `| ${one} | ${upper(item)} | ${dayOf(item)} |`),
      ].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
})

export const emailAfter = withSummary((meeting, { question, language }) => {
  const { title, summary, decisions, own, others } = knownFrom(meeting)
  // Just one of the two groups can be filled, depending on the language of the request, and
  // find(Boolean) picks it. "Write an email to Ben Ode after the meeting" gives "Ben Ode"; without
  // a match the greeting goes to everybody.
  const recipient = /e-?mail to “?([\p{L} ]+?)”? after\b|给「(.+?)」/iu.exec(question)?.slice(1).find(Boolean)
  const next = [...own, ...others]
  // The decisions take the place of the summary, which is used when there are none. The Chinese
  // mail has no closing line, so the two lists differ in length.
  const parts = textIn(language, {
    en: [
      `**Subject:** ${title}`,
      `Hi ${recipient || 'everybody'},`,
      decisions.length > 0 ? `This was agreed in the meeting:\n\n${decisions.join('\n')}` : summary,
      next.length > 0 && `Next steps:\n\n${next.join('\n')}`,
      'Best regards',
    ],
    zh: [
      `**主题**：${title}`,
      `${recipient || '大家'}好，`,
      decisions.length > 0 ? `会上定了：\n\n${decisions.join('\n')}` : summary,
      next.length > 0 && `接下来：\n\n${next.join('\n')}`,
    ],
  })
  return parts.filter(Boolean).join('\n\n')
})

/**
 * Takes the tasks from the meeting itself rather than through knownFrom, because this answer
 * speaks to the user and isn't written to be passed on.
 */
export const nextSteps = withSummary((meeting, talk) => {
  const { language } = talk
  // The open to-dos have to be known before the answer is built, because the suggestions at its
  // end leave out what is already among them.
  if (resultOf(talk, 'list_todos') === undefined) return askForOpen()
  const { title, own, others } = tasksFrom(meeting)
  const opening = [from(title, language), sectionsOf(meeting)[0]?.text]
  // The first part appears only when both lists are empty, and the other two each need their own
  // list to be filled, so at least one part remains.
  const parts = textIn(language, {
    en: [
      own.length + others.length === 0 && 'It left nothing to do.',
      own.length > 0 && `For you:\n\n${own.join('\n')}`,
      others.length > 0 && `From others:\n\n${others.join('\n')}`,
    ],
    zh: [
      own.length + others.length === 0 && '没有留下要做的事。',
      own.length > 0 && `你要做的：\n\n${own.join('\n')}`,
      others.length > 0 && `等别人的：\n\n${others.join('\n')}`,
    ],
  })
  // Tasks that are already open are removed before the cut to two, so they don't use up a place.
  // The list mark and the anchors go too, since the rest becomes the text of a new request.
  const chips = notYetIn(openMatters(talk), own)
    .slice(0, 2)
    .map((line) => stripAnchors(line.slice(2)))
    .map((task) => textIn(language, { en: `>>> Add a to-do: ${task}`, zh: `>>> 加个待办：${task}` }))
  return [...opening, ...parts, chips.join('\n')].filter(Boolean).join('\n\n')
})

export function whatElseIsKnown(talk: Talk): Move {
  const { question, language } = talk
  // Without a title in curly quotes the whole question serves as the search query.
  const [, title = question] = /“(.*?)”/.exec(question) ?? []
  const found = resultOf(talk, 'search_wiki')
  if (found === undefined) return call('search_wiki', { query: title })
  // Matches both forms in which the search names a page: "# Title (path) — dated …" for one given
  // in full and "- Title (path, day) …" for one merely listed. The optional bracket allows for the
  // comma in the second form. Only paths with /raw/ count, and journal pages are passed over.
  const others = [...found.matchAll(/^(?:# |- )(.*) \(\S+\/raw\/(?!journal)\S+\)? .*$/gm)].map(
    ([, page]) => page!,
  )
  // A page can turn up in both forms, hence the Set. NFKC makes full-width and ordinary characters
  // equal, so the meeting that was asked about is left out even if its title is written with the
  // other kind of brackets.
  const lines = [...new Set(others)]
    .filter((page) => page.normalize('NFKC') !== title.normalize('NFKC'))
    .map((page) => `- ${page}`)
  const known = textIn(language, {
    en:
      lines.length > 0
        ? 'These may bear on it:'
        : 'I found nothing about it in your other meetings and pages.',
    zh: lines.length > 0 ? '这些可能有关：' : '其他会议和页面里没有找到相关内容。',
  })
  // Only agents can search the web.
  const web = textIn(language, {
    en: /\bthe web\b/.test(question) && `>>> Search the web for “${title}”`,
    zh: /网上/.test(question) && `>>> 上网查「${title}」`,
  })
  return [known, lines.join('\n'), web].filter(Boolean).join('\n\n')
}
