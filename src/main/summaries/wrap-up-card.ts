// The card in the chat with the summary of a meeting that has ended. A card that was posted before the summary was
// final is updated once it is, so that the chat has one card for each meeting.

import { splitChips } from '../../shared/chat/chips.ts'
import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { isAutoMeetingTitle } from '../../shared/meetings/meeting-titles.ts'
import { shownTitle } from '../../shared/meetings/shown-title.ts'
import { stripMoments } from '../../shared/meetings/summary-anchors.ts'
import { type ModelFailure, noSummaryText } from '../../shared/model-failure.ts'
import { inOneLine } from '../../shared/text.ts'
import { languageOfText } from '../../shared/words/language-of-text.ts'
import { type Conversation, conversation } from '../chat/conversation.ts'
import { escapeMarkdown } from '../chat/escape-markdown.ts'
import { postAssistantNotice } from '../chat/notices.ts'
import { isRecordingOn } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { sendToMainWindow } from '../windows/main-window.ts'
import { pushToAll } from '../windows/push.ts'
import { ensureSummary } from './ensure-summary.ts'

const MOST_ITEMS = 8

const TEXTS = {
  en: {
    head: (title: string) => `📝 Meeting wrapped up: **${title}**`,
    tooShort: '(Too little was said to summarize — the full transcript is in the meeting page.)',
    soon: 'The summary isn’t written yet. It will appear here.',
    items: '**Action items:**',
    deleted: '📝 This meeting has been deleted.',
  },
  zh: {
    head: (title: string) => `📝 会议已结束：**${title}**`,
    tooShort: '（说话内容太少，没有生成总结——完整转写在会议详情里。）',
    soon: '纪要还没写好，写好后会出现在这里。',
    items: '**待办：**',
    deleted: '📝 这场会议已删除。',
  },
}

type ShownSummary = Pick<MeetingRecord, 'title' | 'summary' | 'summaryTooShort' | 'actionItems' | 'followUps'>

/** `failure` says why the meeting has no summary. */
export function wrapUpCard(
  { title, summary = '', summaryTooShort, actionItems, followUps }: ShownSummary,
  failure?: ModelFailure,
): string {
  const words = `${isAutoMeetingTitle(title) ? '' : title} ${summary}`
  const language = words.trim() ? languageOfText(words) : resolveUiLanguage()
  const texts = TEXTS[language]
  const items = [...actionItems, ...followUps]
    .slice(0, MOST_ITEMS)
    .map((item) => `- ${inOneLine(stripMoments(item))}`)
  const card = [
    texts.head(escapeMarkdown(inOneLine(shownTitle(title, language)))),
    stripMoments(summary).trim() ||
      (summaryTooShort ? texts.tooShort : failure ? noSummaryText(failure, language) : texts.soon),
    items.length > 0 ? [texts.items, ...items].join('\n') : '',
  ]
  // Text from a meeting must not create buttons in the chat.
  return splitChips(card.filter(Boolean).join('\n\n'), () => false).text
}

/** When the summary takes longer than this, the user is doing something else and is not taken to the chat. */
const SOON_MS = 5000

const posted = new Set<string>()

/**
 * Posts the summary of a meeting in the chat, once, and opens the chat unless the user has chosen to stay where they
 * are or is in the next meeting.
 */
export async function postMeetingWrapUp(id: string, { staysHere = false } = {}): Promise<void> {
  if (!id || posted.has(id)) return
  posted.add(id)
  const askedAt = Date.now()
  const { reason } = await ensureSummary(id).catch(() => ({ reason: 'error' as const }))
  const meeting = await getMeeting(id)
  if (!meeting) return
  const isSoon = Date.now() - askedAt < SOON_MS
  await postWrapUpCard(meeting, reason)
  if (isSoon && !staysHere && !isRecordingOn()) sendToMainWindow('open-chat')
}

async function postWrapUpCard(meeting: MeetingRecord, failure?: ModelFailure): Promise<void> {
  const awaitsSummary = !isFinal(meeting)
  await postAssistantNotice(wrapUpCard(meeting, failure), {
    quotesOthers: false,
    meetingId: meeting.id,
    awaitsSummary,
  })
  // The final summary may have come while the card was being posted.
  if (awaitsSummary) await refreshMeetingWrapUp(meeting.id)
}

const isFinal = ({ summary, summaryDraft, summaryTooShort }: MeetingRecord) =>
  summary ? !summaryDraft : summaryTooShort === true

/** Updates the card of a meeting if its summary is final by now. */
export async function refreshMeetingWrapUp(id: string): Promise<void> {
  const meeting = await getMeeting(id)
  if (!meeting || !isFinal(meeting)) return
  const chat = await conversation()
  const row = chat.rows.find(({ meetingId, awaitsSummary }) => meetingId === id && awaitsSummary)
  if (row) await rewrite(chat, row, { content: wrapUpCard(meeting) })
}

/** The chat doesn't keep the summary of a meeting that the user has deleted. */
export async function clearWrapUpOfDeleted(id: string): Promise<void> {
  const chat = await conversation()
  const row = chat.rows.find(({ meetingId }) => meetingId === id)
  const content = row && TEXTS[languageOfText(row.content)].deleted
  if (content) await rewrite(chat, row, { content, meetingId: undefined })
}

async function rewrite(
  chat: Conversation,
  row: BotMessage,
  changes: Partial<BotMessage> & { content: string },
): Promise<void> {
  chat.change(row, { ...changes, awaitsSummary: undefined })
  pushToAll('bot:edited', { ts: row.ts, content: changes.content })
  await chat.store()
}
