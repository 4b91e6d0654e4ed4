// Tells the user the result of a tool's call. The tools write for the model, with ids and instructions that aren't meant for
// people.

import { dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../../src/shared/interface-language.ts'
import { momentWords, readMoment, timingWords } from './moments.ts'
import type { ToolCall } from './talk.ts'

/** A call with its result. The arguments are missing if the user had to approve the call. */
type Done = Pick<ToolCall, 'name'> & Partial<ToolCall> & { result: string }

/**
 * The groups of the pattern arrive in 'found' from index 1, and an optional group that the line
 * lacks is undefined.
 */
type Say = (done: Done, found: RegExpExecArray) => string

/**
 * Pairs a pattern for one line of a result with its sentence in both languages. The patterns in
 * OUTCOMES have no g flag, so exec starts at the beginning of each line and these shared objects
 * keep no position between calls.
 */
interface Outcome extends Texts<Say> {
  result: RegExp
}

export const NOT_RECORDING = { en: "I'm not recording.", zh: '现在没有在录音。' }

/**
 * The key is the tool's name. In a list, the first pattern that fits a line wins. The patterns
 * rest on the exact wording of the tools: if a tool's message changes and no pattern fits, the
 * user reads that message itself, without its ids.
 */
const OUTCOMES: Record<string, Outcome[]> = {
  add_todo: [
    {
      result: /"(.*)"(?: \(for ([\d-]+)(?: ([\d:]+))?\))?/,
      // The first group is greedy, so quotation marks within the note survive: 'Added "Read "Emma"
      // again"' gives 'Read "Emma" again'. Without a day, the brackets are left out. With a day
      // but no time, dueLabel gets undefined as the time.
      en: (_, [, text, day, time]) =>
        `On your pad: “${text}”${day ? ` (${dueLabel(day, time, 'en').text})` : ''}`,
      zh: (_, [, text, day, time]) =>
        `已记到便签：「${text}」${day ? `（${dueLabel(day, time, 'zh').text}）` : ''}`,
    },
  ],
  complete_todo: [
    {
      result: /"(.*?)" (?:✓|from)/,
      en: (_, [, text]) => `Done: “${text}” ✓`,
      zh: (_, [, text]) => `已完成：「${text}」✓`,
    },
    {
      result: /^No/,
      en: () => "I can't tell which note on your pad you mean.",
      zh: () => '不清楚你指的是哪张便签。',
    },
  ],
  schedule_task: [
    {
      result: /^Scheduled "(.*)" \(.*\).* — next run (.*)\. id:/,
      // The pattern can't match without its second group, so 'next' is there whenever this runs.
      // The arguments may be missing, and both helpers accept that.
      en: ({ args }, [, title, next]) =>
        `${isRoutine(args) ? 'Set up' : 'Reminder set'}: “${title}”, ${whenOf(args, next!, 'en')}`,
      zh: ({ args }, [, title, next]) =>
        `${isRoutine(args) ? '已安排' : '提醒已设好'}：「${title}」，${whenOf(args, next!, 'zh')}`,
    },
  ],
  cancel_scheduled_task: [
    {
      result: /^Cancelled "(.*)"/,
      en: (_, [, title]) => `Cancelled: “${title}”`,
      zh: (_, [, title]) => `已取消：「${title}」`,
    },
    {
      result: /^No/,
      en: () => "I can't tell which reminder or routine you mean. Call it by its name, as in To-dos.",
      zh: () => '不清楚你指的是哪个提醒或例行任务。请说它在「待办」里的名字。',
    },
  ],
  run_scheduled_task: [
    {
      result: /^Started "(.*?)"/,
      en: (_, [, title]) => `“${title}” has started. What comes of it follows here.`,
      zh: (_, [, title]) => `「${title}」已经开始，结果马上发到这里。`,
    },
    {
      result: /^No/,
      en: () => "I can't tell which routine you mean. Call it by its name, as in To-dos.",
      zh: () => '不清楚你指的是哪个例行任务。请说它在「待办」里的名字。',
    },
  ],
  save_memory: [{ result: /^(?:Saved|Noted)/, en: () => "I'll remember that.", zh: () => '记住了。' }],
  forget_memory: [
    {
      result: /^Forgotten: (.*?)\. It won't/s,
      en: (_, [, what]) => `Forgotten: “${what}”`,
      zh: (_, [, what]) => `已忘掉：「${what}」`,
    },
  ],
  save_to_knowledge: [
    {
      result: /as "(.*)"( \(original image)?/,
      en: (_, [, title, image]) => `Saved to Knowledge${image ? ', with the picture' : ''}: “${title}”`,
      zh: (_, [, title, image]) => `已存进知识库${image ? '，图片也在里面' : ''}：「${title}」`,
    },
    {
      result: /^Not saved/,
      en: () => 'Knowledge has such a page already.',
      zh: () => '知识库里已经有这个页面了。',
    },
    {
      result: /^Nothing substantial/,
      en: () => 'I found nothing in it that is worth saving.',
      zh: () => '里面没有值得存的内容。',
    },
  ],
  add_file_to_knowledge: [
    {
      result: /^Filed .* as "(.*)"/,
      // The greedy start of the pattern skips to the last 'as "' in the line, so a file name that
      // contains these characters doesn't end up in the title.
      en: (_, [, title]) => `Saved to Knowledge: “${title}”`,
      zh: (_, [, title]) => `已存进知识库：「${title}」`,
    },
    {
      result: /^Couldn't file "(.*?)"/,
      en: (_, [, name]) => `I can't read ${name}, so I haven't saved it.`,
      zh: (_, [, name]) => `${name} 读不出来，没有存。`,
    },
  ],
  update_meeting: [
    {
      result: /^Summary of "(.*?)" replaced/,
      en: (_, [, title]) => `“${title}” has its new summary. The one before stands in its notes.`,
      zh: (_, [, title]) => `「${title}」的摘要已经改好，原来的版本留在笔记里。`,
    },
  ],
  call_skill: [
    { result: /"labelIds":\["SENT"\]/, en: () => 'The mail is sent.', zh: () => '邮件已发送。' },
    {
      result: /"status":"recording"/,
      en: () => "I'm recording. Please tell the others: I don't announce myself.",
      zh: () => '开始录了。请告诉其他人正在录音：我不会自己通知他们。',
    },
    { result: /^Skill error: .*not being recorded/, en: () => NOT_RECORDING.en, zh: () => NOT_RECORDING.zh },
    {
      result: /^Skill error: .*Google Workspace isn't connected/,
      en: () =>
        "That didn't work, because Google Workspace isn't connected.\n\n>>> [setup:start] Set up Google Workspace",
      zh: () => '没办成：Google Workspace 还没有连接。\n\n>>> [setup:start] 设置 Google Workspace',
    },
    {
      result: /^\{"ended":/,
      en: () => 'The recording has ended. Its summary follows in a moment.',
      zh: () => '录音已结束，纪要马上就好。',
    },
    {
      result: /^The user dismissed/,
      en: () => "All right, I'm not recording.",
      zh: () => '好的，没有开始录。',
    },
  ],
  get_weather: [
    {
      result: /^The weather service/,
      en: () => "I can't reach the weather service right now. Ask me again in a while.",
      zh: () => '现在连不上天气服务，过一会儿再问我吧。',
    },
    {
      result: /^Forecast for (.*):$/,
      // The line break at the end leaves a blank line between the place and the list of days once
      // tell joins the lines.
      en: (_, [, place]) => `${place}:\n`,
      zh: (_, [, place]) => `${place}：\n`,
    },
    {
      result: /^([\d-]+) \(\w+\): (.*)$/,
      // The leading dash makes each day a list item, which tell leaves without the two spaces at
      // the end.
      en: (_, [, day, weather]) => `- ${dueLabel(day!, undefined, 'en').text}: ${weather}`,
      zh: (_, [, day, weather]) => `- ${dueLabel(day!, undefined, 'zh').text}：${inChinese(weather!)}`,
    },
  ],
}

/**
 * The order matters, because each pattern works on what the ones before it have left. The chance
 * of rain, as in ', rain 40%', has to be replaced before the general pattern for rain, which would
 * otherwise take that word for the sky itself.
 */
const SKIES: [english: RegExp, chinese: string][] = [
  [/(?:\w+ )?thunderstorm[^,]*/, '雷雨'],
  [/[\w ]*showers/, '阵雨'],
  [/[\w ]*(?:snow grains|snow)/, '雪'],
  [/[\w ]*drizzle/, '小雨'],
  [/, rain (?=\d)/, '，降水概率 '],
  [/[a-z ]*rain/, '雨'],
  [/[\w ]*fog/, '雾'],
  [/overcast/, '阴'],
  [/partly cloudy/, '多云'],
  [/[\w ]*clear/, '晴'],
]

/**
 * Each pattern replaces its first match only, and words that no pattern knows stay in English. For
 * example, 'overcast, rain 40%' first becomes 'overcast，降水概率 40%', then '阴，降水概率 40%'. The last
 * step turns the remaining commas into Chinese ones.
 */
function inChinese(weather: string): string {
  return SKIES.reduce((text, [english, chinese]) => text.replace(english, chinese), weather).replace(
    /, */g,
    '，',
  )
}

/**
 * Works line by line, so a result with several lines, such as a forecast, can use a different
 * outcome for each of them.
 */
export function tell(done: Done, language: InterfaceLanguage): string {
  const lines = done.result.split('\n').map((line) => {
    for (const { result, en, zh } of OUTCOMES[done.name] ?? []) {
      const found = result.exec(line)
      if (found) return textIn(language, { en, zh })(done, found)
    }
    // No outcome fits, so the tool's own words remain, but without ids: 'Buy milk (id: ab-12)'
    // becomes 'Buy milk'.
    return line.replace(/\s*\(?\bid: [\w-]+\)?/g, '')
  })
  // Two spaces at the end keep each line separate in Markdown.
  return lines
    .map((line) => (/^- |^$/.test(line) ? line : `${line}  `))
    .join('\n')
    .trimEnd()
}

/** The assistant is to do something itself, and not only to remind the user. */
const isRoutine = (args: Done['args']) => args !== undefined && args.instruction === args.title

/**
 * Prefers the timing that the call asked for, since it can describe a repetition. Without
 * arguments or a spec, only the next run named in the result is left to tell.
 */
function whenOf(args: Done['args'], next: string, language: InterfaceLanguage): string {
  const spec = args?.spec
  return spec
    ? timingWords(spec as Record<string, unknown>, language)
    : momentWords(readMoment(next), language)
}
