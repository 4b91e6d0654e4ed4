// Tells whether a message is about scheduled tasks. The assistant has the tools for them, so it answers such a message
// itself, even if an agent is to carry the task out: "every morning, have Claude run the tests".

import { lowerCase } from '../../../shared/text.ts'
import { coverOthersWords, findNames } from './agent-names.ts'

const NUMBER_ZH = '[一二两三四五六七八九十]'
const RHYTHM_ZH = `(?:每[天日晚早月]|天天|每小时|工作日|每个?(?:工作日|周末|月|小时)|每周[一二三四五六日天末]?|每个?(?:星期|礼拜)[一二三四五六日天]?|每隔\\s{0,4}(?:\\d{1,4}|[一二两三四五六七八九十半]{1,3})\\s{0,4}个?(?:分钟|小时|天|周|星期|月))`
const TIME_ZH = `(?:\\d{1,2}\\s{0,4}(?:[:：]\\s{0,4}\\d{2}|[点時时])|${NUMBER_ZH}{1,3}点|早上|早晨|上午|中午|下午|傍晚|晚上|夜里|凌晨|睡前|下班)`
const WHO_ZH = '(?:让|叫|请|帮|给我|用|由|@|提醒|定时|自动)'
const CHANGE_ZH = '换成|改[成为由到]|换到|取消|删掉|删除|暂停|停掉|停用|恢复'
const CLAUSE = '[^。！？!?\\n，,；;]'
const SENTENCE = '[^。！？!?\\n]'

const DAY =
  '(?:(?:day|morning|afternoon|evening|night|week|weekday|weekend|month|hour|(?:mon|tues|wednes|thurs|fri|satur|sun)day)s?)'
const RHYTHM = `(?:\\b(?:every|each)\\s+(?:(?:other|single)\\s+)?${DAY}\\b|\\bevery\\s+\\d{1,4}\\s+(?:minute|hour|day|week)s?\\b|\\b(?:daily|weekly|nightly|hourly|monthly)\\b|\\bon\\s+weekdays\\b)`
const TIME =
  '(?:\\b(?:at|around|by)\\s+\\d{1,2}(?::\\d{2})?(?:\\s?[ap]m)?\\b|\\b\\d{1,2}(?::\\d{2})?\\s?[ap]m\\b|\\b\\d{1,2}:\\d{2}\\b)'
const WHO = '(?:have|let|ask|get|make|use|tell|remind|@)'
const TASK = '(?:scheduled\\s+task|schedule|routine|reminder)s?\\b'

/** These patterns ask for a rhythm. */
const RHYTHMS = [
  `${RHYTHM_ZH}${CLAUSE}{0,12}${TIME_ZH}`,
  `${TIME_ZH}${CLAUSE}{0,6}${RHYTHM_ZH}`,
  `${RHYTHM_ZH}[^。！？!?\\n的]{0,4}${WHO_ZH}`,
  `(?<=^[ \\t]{0,8}|[。！？!?\\n，,；;：:][ \\t]{0,8})${RHYTHM_ZH}(?!的)`,
  `${RHYTHM}[^.!?\\n]{0,40}${TIME}`,
  `${TIME}[^.!?\\n]{0,12}${RHYTHM}`,
  `${RHYTHM}[,\\s]+${WHO}`,
  `(?<=^[ \\t]{0,8}|[.!?\\n][ \\t]{0,8})${RHYTHM}`,
  `${RHYTHM}(?=\\s{0,8}[.!?]?\\s{0,8}$)`,
].map((pattern) => new RegExp(pattern, 'gi'))

/** These patterns ask to set up or to change a scheduled task. */
const TASKS = [
  '定时任务|计划任务|例行任务|定[时期](?:提醒|跑|运行|执行|发|检查|汇总|整理|推送)',
  `定[时期]\\s{0,4}${WHO_ZH}`,
  `(?:定时|提醒|例行)${SENTENCE}{0,24}(?:${CHANGE_ZH}|跑一次|(?:立刻|马上|现在)跑|立即执行)`,
  `(?:取消|删掉|删除|暂停|停掉|停用|恢复|修改|编辑)${SENTENCE}{0,12}(?:定时|提醒|例行)`,
  '\\bscheduled\\s+(?:task|job|run|reminder)s?\\b|\\brecurring\\s+(?:task|job|reminder)s?\\b',
  '\\b(?:set\\s?up|create|add|make|start|new)\\b[^.!?\\n]{0,30}\\b(?:schedule|routine|reminder)s?\\b',
  '\\bschedule\\b[^.!?\\n]{0,60}\\b(?:every|each|daily|weekly|monthly|nightly|hourly|tomorrow|tonight|at\\s+\\d)',
  `\\b(?:cancel|delete|remove|pause|resume|stop|change|edit|rename|move)\\b[^.!?\\n]{0,24}\\b${TASK}`,
  `\\b${TASK}[^.!?\\n]{0,30}\\b(?:run\\s+(?:it\\s+)?(?:now|once)|to\\s+(?:be\\s+)?run\\s+by)\\b`,
].map((pattern) => new RegExp(pattern, 'i'))

/** "Find out why the backup fails every night" speaks of a rhythm, and asks for one answer. */
const SPEAKS_OF =
  /\b(?:why|that|which|who|because|where|whether|what)\b[^,;.!?\n]{0,60}$|(?:为什么|为啥|为何|怎么|哪)[^，,。；;！？!?\n]{0,20}$/i

/** What somebody does with a scheduled task. */
const MANAGES =
  /换|改|取消|删|停|恢复|跑|运行|执行|任务|\b(?:run|change|cancel|delete|remove|stop|pause|resume|rename|move|edit|switch|tasks?|schedule|routine|reminder|from now on)\b/i

/** A task may be called "News". "@codex what is in the news?" still asks Codex. */
function speaksOfTask(own: string, text: string, titles: readonly string[]): boolean {
  const hasTag = findNames(own).some(({ at }) => at)
  return (!hasTag || MANAGES.test(own)) && titles.some((title) => names(text, title))
}

/** Whether a message asks for a scheduled task, or to change one of these. */
export function isScheduleAsk(text: string, titles: readonly string[] = []): boolean {
  const own = coverOthersWords(text)
  const asksForRhythm = RHYTHMS.some((pattern) =>
    [...own.matchAll(pattern)].some(
      ({ index }) => !SPEAKS_OF.test(own.slice(Math.max(0, index - 70), index)),
    ),
  )
  return asksForRhythm || TASKS.some((pattern) => pattern.test(own)) || speaksOfTask(own, text, titles)
}

function names(text: string, title: string): boolean {
  const name = lowerCase(title.trim())
  const searched = lowerCase(text)
  if (/[\u3400-\u9fff]/.test(name)) return name.length >= 2 && searched.includes(name)
  if (name.length < 3) return false
  const isLetter = (at: number) => /[a-z0-9]/.test(searched[at] ?? '')
  for (let at = searched.indexOf(name); at >= 0; at = searched.indexOf(name, at + name.length)) {
    if (!isLetter(at - 1) && !isLetter(at + name.length)) return true
  }
  return false
}
