// Answers the requests with which a meeting is handed off to the assistant: to write a summary to share or an email, to name
// the next steps, or to find out what else is known.

import { textIn } from '../../../src/shared/interface-language.ts'
import { textForOthers } from '../../../src/shared/meetings/own-notes.ts'
import { stripAnchors } from '../../../src/shared/meetings/summary-anchors.ts'
import { upper } from '../answers/wording.ts'
import { sectionsOf, tasksFrom, withMeeting } from './meetings.ts'
import { call, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

/** Like `withMeeting`, for what can't be made of a transcript alone. */
const withSummary = (answer: (meeting: string, talk: Talk) => string) =>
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
  const meeting = textForOthers(notes)
  const sections = sectionsOf(meeting)
  const decided = sections.find(({ heading }) => /^(?:Decisions|决定)/.test(heading))
  return {
    ...tasksFrom(meeting),
    summary: sections[0]?.text ?? '',
    decisions: decided?.text.match(/^- .*/gm) ?? [],
  }
}

export const summaryToShare = withSummary((meeting, { language }) => {
  const { title, summary, decisions, own, others } = knownFrom(meeting)
  const [decided, who, what, me] = textIn(language, {
    en: ['Decisions', 'Owner', 'Item', 'Me'],
    zh: ['决定', '负责人', '事项', '我'],
  })
  const rows = [
    ...own.map((line) => [me, line.slice(2)]),
    ...others.map((line) => line.slice(2).split(/[:：] ?/)),
  ]
  return [
    `**${title}**`,
    summary,
    decisions.length > 0 && `**${decided}**\n\n${decisions.join('\n')}`,
    rows.length > 0 &&
      [
        `| ${who} | ${what} |`,
        '| --- | --- |',
        ...rows.map(([one, item = '']) => `| ${one} | ${upper(item)} |`),
      ].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
})

export const emailAfter = withSummary((meeting, { question, language }) => {
  const { title, summary, decisions, own, others } = knownFrom(meeting)
  const recipient = /e-?mail to ([\p{L} ]+?) after\b/iu.exec(question)?.[1] ?? ''
  const next = [...own, ...others]
  const parts = textIn(language, {
    en: [
      `**Subject:** ${title}`,
      `Hi ${recipient || 'everybody'},`,
      'Thank you for the meeting.',
      decisions.length > 0 ? `We agreed:\n\n${decisions.join('\n')}` : summary,
      next.length > 0 && `Next steps:\n\n${next.join('\n')}`,
      'Best regards',
    ],
    zh: [
      `**主题**：${title}`,
      `${recipient || '大家'}好，`,
      '谢谢今天的会议。',
      decisions.length > 0 ? `我们定了：\n\n${decisions.join('\n')}` : summary,
      next.length > 0 && `接下来：\n\n${next.join('\n')}`,
    ],
  })
  return parts.filter(Boolean).join('\n\n')
})

export const nextSteps = withSummary((meeting, { language }) => {
  const { title, own, others } = tasksFrom(meeting)
  if (own.length + others.length === 0) {
    return textIn(language, { en: `“${title}” left nothing to do.`, zh: `「${title}」没有留下要做的事。` })
  }
  const parts = textIn(language, {
    en: [
      own.length > 0 && `For you:\n\n${own.join('\n')}`,
      others.length > 0 && `From others:\n\n${others.join('\n')}`,
    ],
    zh: [
      own.length > 0 && `你要做的：\n\n${own.join('\n')}`,
      others.length > 0 && `等别人的：\n\n${others.join('\n')}`,
    ],
  })
  const chips = own
    .slice(0, 2)
    .map((line) => stripAnchors(line.slice(2)))
    .map((task) => textIn(language, { en: `>>> Add a to-do: ${task}`, zh: `>>> 加个待办：${task}` }))
  return [...parts.filter(Boolean), chips.join('\n')].join('\n\n').trim()
})

export function whatElseIsKnown(talk: Talk): Move {
  // Only agents can search the web. If none takes over, the pages have to do.
  if (/\bthe web\b/.test(talk.question) && resultOf(talk, 'delegate_to_agent') === undefined) {
    return call('delegate_to_agent', { reason: 'It has to be looked up on the web.' })
  }
  const [, title = talk.question] = /“(.*?)”/.exec(talk.question) ?? []
  const found = resultOf(talk, 'search_wiki')
  if (found === undefined) return call('search_wiki', { query: title })
  const others = [...found.matchAll(/^(?:# |- )(.*) \(\S+\/raw\/(?!journal)\S+\)? .*$/gm)].map(
    ([, page]) => page!,
  )
  const lines = [...new Set(others)].filter((page) => page !== title).map((page) => `- ${page}`)
  if (lines.length === 0) {
    return textIn(talk.language, {
      en: 'I found nothing about it in your other meetings and pages.',
      zh: '其他会议和页面里没有相关内容。',
    })
  }
  return `${textIn(talk.language, { en: 'These may bear on it:', zh: '这些可能有关：' })}\n\n${lines.join('\n')}`
}
