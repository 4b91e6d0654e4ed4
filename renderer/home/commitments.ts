// The list of what the user has promised in meetings and has not done yet.

import type { OpenAction } from '../../src/shared/contract/meetings.ts'
import { counted } from '../../src/shared/counts.ts'
import { daysFromToday } from '../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'
import { localDateStamp } from '../../src/shared/text.ts'
import { createKnownList } from '../app/known-list.ts'
import { together } from '../app/subscriptions.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

export type Commitment = ReturnType<typeof withId>

const withId = (item: OpenAction) => ({ ...item, id: `${item.meetingId} ${item.key}` })

const commitments = createKnownList<Commitment>({
  list: async () => (await ombrel.meetings.openActions()).map(withId),
  // A commitment that becomes a to-do leaves this list, and comes back when the to-do is removed.
  onChanged: (load) => together(ombrel.meetings.onSummaryUpdated(load), ombrel.todos.onChanged(load)),
  async restore({ meetingId, key }) {
    await ombrel.meetings.setActionChecked(meetingId, key, false)
    await commitments.load()
  },
})

export const useCommitments = commitments.use
export const followCommitments = commitments.follow

const REMOVAL = {
  en: {
    done: 'Marked done',
    refused: "Couldn't mark it done — try again.",
    notRestored: "Couldn't open it again — try again.",
  },
  zh: {
    done: '已标记完成',
    refused: '没能标记完成——请再试一次。',
    notRestored: '没能恢复——请再试一次。',
  },
}

export function markDone(item: Commitment): Promise<void> {
  const removal = ombrel.meetings.setActionChecked(item.meetingId, item.key, true).then(() => item)
  return commitments.remove(item, removal, REMOVAL[languageNow()])
}

const COMMITMENT_MAX_AGE_DAYS = 7

/** Counts calendar days, so yesterday evening is one day ago. Returns 0 without a readable date. */
function daysAgo(startedAt: string | undefined): number {
  const started = new Date(startedAt ?? '')
  return Number.isNaN(started.getTime()) ? 0 : Math.max(0, -daysFromToday(localDateStamp(started)))
}

export function ageLabel(startedAt: string, language: InterfaceLanguage): string {
  const days = daysAgo(startedAt)
  if (days === 0) return textIn(language, { en: 'today', zh: '今天' })
  return textIn(language, { en: `${counted(days, 'day')} ago`, zh: `${days} 天前` })
}

/** Whether a commitment is shown on Home. Older ones only stand on the page of their meeting. */
export function isFresh({ startedAt }: OpenAction): boolean {
  return daysAgo(startedAt) <= COMMITMENT_MAX_AGE_DAYS
}
