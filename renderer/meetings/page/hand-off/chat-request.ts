// Writes the message with which the user hands a meeting to the assistant in Chat. It reads as if the user had typed it, since the
// assistant knows by itself how to find the meeting and what needs the user's approval.

import type { MeetingHead } from '../../../../src/shared/contract/meetings.ts'
import { shortDateIn, timeOfDay } from '../../../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage, Texts } from '../../../../src/shared/interface-language.ts'
import { safeToQuote, sanitizeHandoff } from '../../../../src/shared/meetings/hand-off.ts'

/** The research on the web is done by a coding agent, to which the assistant hands it. */
export type ChatTask = 'meeting' | 'minutes' | 'email' | 'research' | 'web research'

export function chatRequest(meeting: MeetingHead, task: ChatTask, language: InterfaceLanguage): string {
  const [first] = sanitizeHandoff(meeting.handoff).emails
  return REQUESTS[language][task](nameOf(meeting, language), first?.contact)
}

/** `contact` is somebody to whom a mail would be sensible. */
type Request = (name: string, contact?: string) => string

// The contact was heard in the meeting. The quotation marks tell the assistant that it isn't the user's own words.
const REQUESTS: Texts<Record<ChatTask, Request>> = {
  en: {
    meeting: (name) =>
      `Help me follow up on the meeting ${name}: figure out what needs to happen next, and start working the open items.`,
    minutes: (name) =>
      `Write shareable minutes of the meeting ${name}: a short overview, the key decisions, and an action table with owner, item and due date. Reflect what was said and agreed.`,
    email: (name, contact) =>
      `Draft a follow-up email${contact ? ` to “${contact}”` : ''} after the meeting ${name}: recap what we agreed and confirm the next steps, warm and concise. Show it to me, and don't send it.`,
    research: (name) =>
      `Look through my other meetings and my pages for what bears on the meeting ${name}, and sum it up in a short brief that I can act on.`,
    'web research': (name) =>
      `Look through my other meetings, my pages and the web for what bears on the meeting ${name}, and sum it up in a short brief that I can act on.`,
  },
  zh: {
    meeting: (name) => `帮我跟进${name}这场会议：理清接下来要做什么，然后着手处理没了结的事。`,
    minutes: (name) =>
      `把${name}这场会议整理成正式的会议纪要：简短的概述、关键决定，再加一张行动表，写明负责人、事项和截止日期。以会上说的和定下的为准。`,
    email: (name, contact) =>
      `${name}这场会议之后，${contact ? `给「${contact}」` : ''}起草一封跟进邮件：回顾说定的事，确认下一步，亲切简短。先给我看，不要发出去。`,
    research: (name) =>
      `在我的其他会议和知识页面里，找出和${name}这场会议有关的内容，总结成一份我能照着做的简报。`,
    'web research': (name) =>
      `在我的其他会议、知识页面和网上，找出和${name}这场会议有关的内容，总结成一份我能照着做的简报。`,
  },
}

/**
 * Names a meeting by its title and time. A title that reads like an instruction is left out, since it can come from anybody who
 * sends an invitation.
 */
function nameOf({ title, startedAt }: MeetingHead, language: InterfaceLanguage): string {
  const quoted = safeToQuote(title, 80) && `“${safeToQuote(title, 80)}”`
  const start = new Date(startedAt)
  if (Number.isNaN(start.getTime())) return quoted
  const [day, time] = [shortDateIn(language, startedAt), timeOfDay(start)]
  if (language === 'zh') return `${day} ${time} 的${quoted}`
  return [quoted, `of ${day}, ${time}`].filter(Boolean).join(' ')
}
