// Tells whether a message is about a scheduled task, or wants something at a later time. The assistant has the tools for both, so it answers
// such a message itself, whoever is to carry the task out: "every morning, have Claude run the tests".

import { dayOf, minuteOfDay, timeOfMinutes } from '../../../../shared/dates/days.ts'
import { readTimes, type TimePhrase } from '../../../../shared/dates/read-times.ts'
import { lowerCase } from '../../../../shared/text.ts'
import { namesDayInOtherLanguage } from '../../../../shared/words/days-in-other-languages.ts'
import { stripBareLead, taskIn } from './agent-mentions.ts'
import { coverOthersWords } from './agent-names.ts'
import { isWriteAsk } from './ask-words.ts'

const RHYTHM_ZH =
  '(?:每[天日晚早月]|天天|每小时|工作日|每周[一二三四五六日天末]?|每个?(?:工作日|周末|月|小时|(?:星期|礼拜)[一二三四五六日天]?)|每隔 ?(?:\\d{1,4}|[一二两三四五六七八九十半]{1,4}) ?个?(?:分钟|小时|天|周|星期|月))'
const TIME_ZH =
  '(?:\\d{1,2} ?(?:[:：] ?\\d\\d|[点時时])|[一二两三四五六七八九十]{1,3}点|早[上晨]|[上中下]午|傍晚|晚上|夜里|凌晨|睡前|下班)'
const WHO_ZH = '(?:让|叫|请|帮|给我|用|由|@|提醒|定时|自动)'

const UNIT =
  '(?:day|morning|afternoon|evening|night|week|weekday|weekend|month|hour|monday|tuesday|wednesday|thursday|friday|saturday|sunday)s?'
const RHYTHM = `(?:\\b(?:every|each) (?:(?:other|single) )?${UNIT}\\b|\\bevery \\d{1,4} (?:minute|hour|day|week)s?\\b|\\b(?:dai|week|night|hour|month)ly\\b|\\bon weekdays\\b)`
const TIME =
  '(?:\\b(?:at|around|by) \\d{1,2}(?::\\d\\d)? ?(?:[ap]m)?\\b|\\b\\d{1,2}(?::\\d\\d)? ?[ap]m\\b|\\b\\d{1,2}:\\d\\d\\b)'
const WHO = '(?:have|let|ask|get|make|use|tell|remind|@)'
const TASK = '\\b(?:scheduled task|schedule|routine|reminder)s?\\b'

const PATTERNS = [
  '定时任务|计划任务|例行任务|定[时期](?:提醒|跑|运行|执行|发|检查|汇总|整理|推送)',
  `定[时期] ?${WHO_ZH}`,
  `${RHYTHM_ZH}[^。！？!?\\n，,；;]{0,12}${TIME_ZH}`,
  `${TIME_ZH}[^。！？!?\\n，,；;]{0,6}${RHYTHM_ZH}`,
  `${RHYTHM_ZH}[^。！？!?\\n的]{0,4}${WHO_ZH}`,
  // 每周一的… describes something. The whole rhythm has to be read first, since 每周 alone is one too.
  `(?:^|[。！？!?\\n，,；;：:]) ?(?=(${RHYTHM_ZH}))\\1(?!的)`,
  '(?:定时|提醒|例行)[^。！？!?\\n]{0,24}(?:换[成到]|改[成为由到]|取消|删掉|删除|暂停|停掉|停用|恢复|跑一次|(?:立刻|马上|现在)跑|立即执行)',
  '(?:取消|删掉|删除|暂停|停掉|停用|恢复|修改|编辑)[^。！？!?\\n]{0,12}(?:定时|提醒|例行)',
  '\\bscheduled (?:task|job|run|reminder)s?\\b|\\brecurring (?:task|job|reminder)s?\\b',
  '\\b(?:set ?up|create|add|make|start|new)\\b[^.!?\\n]{0,30}\\b(?:schedule|routine|reminder)s?\\b',
  '\\bschedule\\b[^.!?\\n]{0,60}\\b(?:every|each|daily|weekly|monthly|nightly|hourly|tomorrow|tonight|at \\d)',
  `${RHYTHM}[^.!?\\n]{0,40}${TIME}`,
  `${TIME}[^.!?\\n]{0,12}${RHYTHM}`,
  `${RHYTHM}[, ]+${WHO}`,
  `(?:^|[.!?\\n]) ?${RHYTHM}`,
  `${RHYTHM} ?[.!?]? ?$`,
  `\\b(?:cancel|delete|remove|pause|resume|stop|change|edit|rename|move)\\b[^.!?\\n]{0,24}${TASK}`,
  `${TASK}[^.!?\\n]{0,30}\\b(?:run (?:it )?(?:now|once)|to (?:be )?run by)\\b`,
].map((pattern) => new RegExp(pattern, 'i'))

/** The user's own words, with one sign for each gap between them. */
const inOneRow = (text: string) =>
  coverOthersWords(text)
    .trim()
    .replace(/\s+/g, (gap) => (gap.includes('\n') ? '\n' : ' '))

/** Whether a message asks for a scheduled task, or speaks of one that exists, by its title. */
export function isScheduleAsk(text: string, titles: readonly string[] = []): boolean {
  const own = inOneRow(text)
  const said = lowerCase(text)
  const isNamed = (title: string) =>
    title.length >= (/[\u3400-\u9fff]/.test(title) ? 2 : 3) && said.includes(title)
  return (
    PATTERNS.some((pattern) => pattern.test(own)) ||
    titles.map((title) => lowerCase(title.trim())).some(isNamed)
  )
}

/** When a message wants its work to be done, as far as rules can tell. */
export interface Timing {
  isForLater: boolean
  /** Otherwise, only a model can tell "change it on Friday" from "change it to Friday". */
  isSure: boolean
}

const WORDS = /[\p{L}\p{N}]/u
/** "Tomorrow's slides", 明天的演示稿. */
const TELLS_WHICH = /^(?:['’]s\b|的)/
/** Before a time to which something is changed, or for which it is meant. */
const OBJECT_NEXT = /(?:\b(?:to|for|from|until|till)|[到成为至])\s*$/i
/** All that stands before the time in "On Friday, …" and "At 5pm, …". */
const OPENS = /^(?:on|at)\s*$/i

/**
 * A message that begins with a coming time, as "Tomorrow at 9, …" does, is for later. Any other time may belong to the matter: "the
 * weather tomorrow". Without a model that tells more, one at the end or in "On Friday, …" counts if a clock or a change of files is named,
 * so that no file is changed a day too early.
 */
export function timingOf(text: string): Timing {
  const now = new Date()
  const own = coverOthersWords(taskIn(stripBareLead(text)))
  const before = ({ index }: TimePhrase) => own.slice(0, index)
  const after = ({ index, words }: TimePhrase) => own.slice(index + words.length)
  const coming = readTimes(own, now).filter((phrase) => liesAhead(phrase, now))
  if (coming.some((phrase) => !WORDS.test(before(phrase)) && !TELLS_WHICH.test(after(phrase)))) {
    return { isForLater: true, isSure: true }
  }
  const likely = coming.find(
    (phrase) =>
      OPENS.test(before(phrase)) || (!WORDS.test(after(phrase)) && !OBJECT_NEXT.test(before(phrase))),
  )
  return {
    isForLater: likely !== undefined && (likely.time !== undefined || isWriteAsk(own)),
    isSure: coming.length === 0 && !namesDayInOtherLanguage(own),
  }
}

/** When the parts of a day begin, as far as people put something off until then. */
const BEGINS: Partial<Record<string, string>> = { noon: '12:00', afternoon: '12:00', evening: '18:00' }

function liesAhead({ from, time, said }: TimePhrase, now: Date): boolean {
  const today = dayOf(now.getTime())
  const day = from ?? today
  const begins = time ?? BEGINS[said.part ?? '']
  return day > today || (day === today && begins !== undefined && begins > timeOfMinutes(minuteOfDay(now)))
}
