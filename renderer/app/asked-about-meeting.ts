// Whether the user has had a question answered from a meeting, which is one of the first steps on Home.

import type { BotMessage } from '../../src/shared/contract/bot-chat.ts'
import { readFlag, writeFlag } from './remembered.ts'

const KEY = 'ombrel.firstSteps.asked'

export const hasAskedAboutMeeting = () => readFlag(KEY)

export const rememberAsked = () => writeFlag(KEY, true)

export function rememberIfAboutMeeting({ answers, sources = [] }: BotMessage): void {
  if (answers && sources.some(({ relPath }) => relPath.startsWith('raw/meetings/'))) rememberAsked()
}
