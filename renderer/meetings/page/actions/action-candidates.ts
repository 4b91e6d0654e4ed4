import type { MeetingHead } from '../../../../src/shared/contract/meetings.ts'
import { textIn } from '../../../../src/shared/interface-language.ts'
import { itemKey } from '../../../../src/shared/meetings/action-key.ts'
import { textToCopy } from '../../../../src/shared/meetings/own-notes.ts'
import { languageOfText } from '../../../../src/shared/words/language-of-text.ts'

export interface ActionCandidate {
  /** Identifies the row. What the user does with an item is stored under its `itemKey`, which two rows with the same text share. */
  key: string
  group: 'actionItems' | 'waitingOn' | 'followUps'
  text: string
}

const GROUPS = ['actionItems', 'waitingOn', 'followUps'] as const

/** Returns everything that somebody has to do after the meeting, whether the user or others. */
export function meetingActionCandidates(meeting: MeetingHead): ActionCandidate[] {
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
      const waiting = textIn(languageOfText(text), { en: ' _(waiting on)_', zh: ' _（在等对方）_' })
      return `- [${mark}] ${textToCopy(text)}${group === 'waitingOn' ? waiting : ''}`
    })
    .join('\n')
}
