import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { itemKey } from '../../../../src/shared/meetings/action-key.ts'
import { stripAnchors } from '../../../../src/shared/meetings/summary-anchors.ts'

export interface ActionCandidate {
  /** Tells the rows apart; what the user does with an item goes by its `itemKey`, which equal items share. */
  key: string
  group: 'actionItems' | 'waitingOn' | 'followUps'
  text: string
}

const GROUPS = ['actionItems', 'waitingOn', 'followUps'] as const

/** Everything that somebody has to do after the meeting. */
export function meetingActionCandidates(meeting: MeetingRecord): ActionCandidate[] {
  return GROUPS.flatMap((group) =>
    (meeting[group] ?? [])
      .map((item, position) => ({ key: `${group}:${position}`, group, text: item.trim() }))
      .filter(({ text }) => text),
  )
}

export function actionItemsMarkdown(candidates: ActionCandidate[], checked: Set<string>): string {
  return candidates
    .map(({ text, group }) => {
      const mark = checked.has(itemKey(text)) ? 'x' : ' '
      return `- [${mark}] ${stripAnchors(text)}${group === 'waitingOn' ? ' _(waiting on)_' : ''}`
    })
    .join('\n')
}
