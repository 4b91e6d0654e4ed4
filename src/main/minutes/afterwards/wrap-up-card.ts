// What a meeting came to, as the chat shows it. A card that was posted before its final minutes were there is written anew
// with them, so that the chat has one card for each meeting, with its best summary.

import { splitChips } from '../../../shared/chat/action-chip.ts'
import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { inOneLine } from '../../../shared/text.ts'
import { languageOfText } from '../../../shared/words/language-of-text.ts'
import { conversation } from '../../chat/conversation.ts'
import { escapeMarkdown } from '../../chat/escape-markdown.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { getMeeting } from '../../meetings/meeting-store.ts'
import { pushToAll } from '../../windows/push.ts'

const MOST_ITEMS = 8

const TEXTS = {
  en: {
    head: (title: string) => `📝 Meeting wrapped up: **${title}**`,
    tooShort: '(Too little was said to summarize — the full transcript is in the meeting page.)',
    items: '**Action items:**',
  },
  zh: {
    head: (title: string) => `📝 会议已结束：**${title}**`,
    tooShort: '（说话内容太少，没有生成总结——完整转写在会议详情里。）',
    items: '**待办：**',
  },
}

type Minutes = Pick<MeetingRecord, 'title' | 'summary' | 'summaryTooShort' | 'actionItems' | 'followUps'>

export function wrapUpCard({
  title,
  summary = '',
  summaryTooShort,
  actionItems,
  followUps,
}: Minutes): string {
  const texts = TEXTS[languageOfText(`${title} ${summary}`)]
  const items = [...actionItems, ...followUps]
    .slice(0, MOST_ITEMS)
    .map((item) => `- ${inOneLine(stripAnchors(item))}`)
  const card = [
    texts.head(escapeMarkdown(inOneLine(title))),
    stripAnchors(summary).trim() || (summaryTooShort ? texts.tooShort : ''),
    items.length > 0 ? [texts.items, ...items].join('\n') : '',
  ]
  // What was said in a meeting must not put buttons into the chat.
  return splitChips(card.filter(Boolean).join('\n\n'), () => false).text
}

/** The stamps of the cards that wait for better minutes, by their meetings. */
const unfinished = new Map<string, number>()

export async function postWrapUpCard(meeting: MeetingRecord): Promise<void> {
  const row = await postAssistantNotice(wrapUpCard(meeting), { quotesOthers: true })
  if (!row || isFinal(meeting)) return
  unfinished.set(meeting.id, row.ts)
  // They may have come while the card was posted.
  await refreshMeetingWrapUp(meeting.id)
}

const isFinal = ({ summary, summaryDraft, summaryTooShort }: MeetingRecord) =>
  summary ? !summaryDraft : summaryTooShort === true

/** The meeting may have its final minutes now. */
export async function refreshMeetingWrapUp(id: string): Promise<void> {
  const ts = unfinished.get(id)
  const meeting = ts && (await getMeeting(id))
  // Another refresh may have been quicker.
  if (!meeting || !isFinal(meeting) || !unfinished.delete(id)) return
  const chat = await conversation()
  const row = chat.rows.find((other) => other.ts === ts && other.role === 'assistant')
  const content = wrapUpCard(meeting)
  if (!row || row.content === content) return
  chat.change(row, { content })
  pushToAll('bot:edited', { ts: row.ts, content })
  await chat.store()
}
