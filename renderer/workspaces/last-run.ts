/*
 * Builds the sentence that tells about the latest run in a folder, in the language passed in. A
 * folder without a run is answered first; otherwise the agent's display name, an age from timeAgo
 * and, for a count above zero, the number of files are joined. No clock is read here: the caller
 * passes now, so an age only moves on when the caller passes a later time.
 */
import { agentDisplayName } from '../../src/shared/agent-profiles.ts'
import type { Workspace } from '../../src/shared/contract/workspaces.ts'
import { counted } from '../../src/shared/counts.ts'
import { shortDateIn } from '../../src/shared/dates/day-labels.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../src/shared/interface-language.ts'

const MINUTE_MS = 60_000

/** Says who worked in a folder last, when, and how many files they changed. */
export function lastRunLine({ lastRun }: Workspace, now: Date, language: InterfaceLanguage): string {
  if (!lastRun) {
    return textIn(language, { en: 'No teammate has worked here yet', zh: '还没有队友在这里干过活' })
  }
  const { agent, at, changed } = lastRun
  const who = agentDisplayName(agent)
  const when = timeAgo(at, now, language)
  return textIn(language, {
    en: `Last run: ${who}, ${when}${changed > 0 ? `, changed ${counted(changed, 'file')}` : ''}`,
    zh: `上次运行：${who}，${when}${changed > 0 ? `，改了 ${changed} 个文件` : ''}`,
  })
}

const WORDS: Texts<{ now: string; minutes(count: number): string; hours(count: number): string }> = {
  en: { now: 'just now', minutes: (count) => `${count} min ago`, hours: (count) => `${count} h ago` },
  zh: { now: '刚刚', minutes: (count) => `${count} 分钟前`, hours: (count) => `${count} 小时前` },
}

function timeAgo(at: number, now: Date, language: InterfaceLanguage): string {
  const minutes = Math.round((now.getTime() - at) / MINUTE_MS)
  // Hours come from the rounded minutes: 89 minutes give 1 h, 90 give 2 h, and from 1410 minutes
  // on the result is at least 24, so the date is shown.
  const hours = Math.round(minutes / 60)
  // A run dated later than now gives a negative number and lands here too.
  if (minutes < 1) return WORDS[language].now
  if (minutes < 60) return WORDS[language].minutes(minutes)
  return hours < 24 ? WORDS[language].hours(hours) : shortDateIn(language, at)
}
