// Reads the reply of a model that was asked for a summary. Parts with a wrong type are left out.

import { type HandoffSlots, sanitizeHandoff } from '../../../shared/meetings/hand-off.ts'
import { withUsualMarks } from '../../../shared/meetings/loose-marks.ts'
import { keyPointsFirst } from '../../../shared/meetings/summary-anchors.ts'
import { filledTexts, list, onlyText, record, trimmed } from '../../../shared/untrusted.ts'
import { summaryText } from '../summary-text.ts'
import { withoutGuests } from './without-guests.ts'

export interface ParsedSummary {
  summary: string
  actionItems: string[]
  waitingOn: string[]
  followUps: string[]
  remember: string[]
  entities: MeetingEntity[]
  vocabulary: { term: string; seen?: string }[]
  handoff: HandoffSlots
  hasHandoff: boolean
  /** The title that the model suggests for the meeting; may be empty. */
  genTitle: string
  /** When only colleagues were there in a meeting with guests, as in "31:10 – 45:00". */
  withoutGuests?: string[]
}

/** A company, project or product that the meeting was about. */
export interface MeetingEntity {
  name: string
  kind: 'project' | 'company'
}

const MAX_ENTITIES = 3
const MAX_VOCABULARY = 25

/** Returns null when the reply has neither a text nor any items: a title, names and terms alone aren't a summary. */
export function parseSummaryReply(reply: Record<string, unknown>, transcript = ''): ParsedSummary | null {
  const text = keyPointsFirst(withUsualMarks(summaryText(reply.summary)))
  const { times, section, withMarks } = withoutGuests(reply.without_guests, text, transcript)
  const marked = (items: string[]) => items.map((item) => withMarks(withUsualMarks(item)))
  const { tasks, moved } = triageActionItems(marked(titlesOf(reply.action_items)))
  const handoff = sanitizeHandoff(reply.handoff)
  const result: ParsedSummary = {
    summary: text && [withMarks(text), section].filter(Boolean).join('\n\n'),
    actionItems: tasks,
    waitingOn: marked(filledTexts(reply.waiting_on)),
    followUps: [...marked(filledTexts(reply.follow_ups)), ...moved],
    remember: marked(filledTexts(reply.remember)),
    entities: entitiesOf(reply.entities),
    vocabulary: vocabularyOf(reply.vocabulary),
    handoff,
    hasHandoff: hasSlots(handoff),
    genTitle: trimmed(reply.title),
    ...(times.length > 0 && { withoutGuests: times }),
  }
  const { summary, actionItems, waitingOn, followUps, remember } = result
  const isEmpty = !summary && [actionItems, waitingOn, followUps, remember].every((items) => !items.length)
  return isEmpty ? null : result
}

/**
 * Models like to list statuses such as "Sign-off still pending" among the action items, but nobody can tick those off.
 */
const STATUS = [
  /^(?:no|not|nothing|none|still|there(?:'s|’s| is| are| was| were)|unclear|unresolved|pending|tbd|outstanding|unknown|open question)\b/i,
  /\b(?:still pending|was dropped|(?:is|are) pending)\b/i,
  /\bnot yet (?:set|decided|done|scheduled|agreed)\b/i,
  /\bremains? (?:open|unclear|unresolved)\b/i,
  /\bno (?:date|owner|decision|revisit date|timeline) (?:was )?(?:set|agreed|given)\b/i,
  /^(?:尚未|还没|还未|没有|暂无|待定|未定|仍未|仍然|目前|现状|暂时没|不清楚|不确定)/,
]

function isStatusNotTask(title: string): boolean {
  return STATUS.some((pattern) => pattern.test(title.trim()))
}

function triageActionItems(titles: string[]): { tasks: string[]; moved: string[] } {
  return {
    tasks: titles.filter((title) => !isStatusNotTask(title)),
    moved: titles.filter(isStatusNotTask),
  }
}

export function hasSlots({ next, research, decisions, emails, actions }: HandoffSlots): boolean {
  return Boolean(next || research || decisions.length || emails.length || actions.length)
}

function titlesOf(items: unknown): string[] {
  return filledTexts(list(items).map((item) => onlyText(item) ?? record(item).title))
}

export function entitiesOf(items: unknown): MeetingEntity[] {
  return list(items)
    .map(record)
    .map(
      ({ name, kind }): MeetingEntity => ({
        name: trimmed(name),
        kind: kind === 'company' ? 'company' : 'project',
      }),
    )
    .filter(({ name }) => name)
    .slice(0, MAX_ENTITIES)
}

export function vocabularyOf(items: unknown): ParsedSummary['vocabulary'] {
  return list(items)
    .map((item) => {
      const { term = item, seen } = record(item)
      return { term: onlyText(term) ?? '', ...(typeof seen === 'string' && { seen }) }
    })
    .filter(({ term }) => term.trim())
    .slice(0, MAX_VOCABULARY)
}
