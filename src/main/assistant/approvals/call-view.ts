// What a prepared call will do, in words for the user.

import { type InterfaceLanguage, type Texts, textIn } from '../../../shared/interface-language.ts'
import { text } from '../../../shared/untrusted.ts'
import { validateSpec } from '../../tasks/schedules/schedule-spec.ts'
import { findSchedule } from '../../tasks/schedules/schedules.ts'
import { findTodo } from '../../tasks/todos.ts'
import { isGoogleRun } from '../tools/google-calls.ts'
import { withLocalTime } from '../tools/schedule-timing.ts'
import { parseSkillCall } from '../tools/skill-calls.ts'
import type { HeldCall, ToolCall } from '../turn.ts'
import { fieldLines, shown, shownInOneLine } from './call-fields.ts'
import { googleShortcut } from './preparable.ts'
import { specText } from './time-words.ts'

export interface CallView {
  /** In one line. */
  title: string
  /** One for each thing to know; its text may have several lines. */
  lines: string[]
  /** Not all of the call is shown, so the user can't decide about it. */
  isClipped: boolean
}

const TITLE_CHARS = 200

/** Of each value so many characters are shown as there is `room` for. */
export function describeCall(call: HeldCall, language: InterfaceLanguage, room?: number): CallView {
  const { title, details, fields = {} } = partsOf(call, language)
  const labelled = (label: Texts, words: string) =>
    words ? textIn(language, { en: `${label.en}: ${words}`, zh: `${label.zh}：${words}` }) : label[language]
  const [titleLabel, titleWords] = title
  const heading = shownInOneLine(titleWords, room ?? TITLE_CHARS)
  const lines = [
    ...details.map(([label, words]) => {
      const { text, hidden } = shown(words, room)
      return { text: text && labelled(label, text), hidden }
    }),
    ...fieldLines(behindIn(call), room),
    ...fieldLines(fields, room),
  ]
  const hidden = lines.reduce((sum, line) => sum + line.hidden, heading.hidden)
  const rest = textIn(language, {
    en: `(about ${hidden} more characters not shown)`,
    zh: `（另有约 ${hidden} 个字符没有显示）`,
  })
  return {
    title: labelled(titleLabel, heading.text),
    lines: [...lines.map((line) => line.text), hidden > 0 ? rest : ''].filter(Boolean),
    isClipped: hidden > 0,
  }
}

/** Without what there is none of. */
function behindIn({ behind = {} }: HeldCall): Record<string, string> {
  return Object.fromEntries(Object.entries(behind).filter(([, words]) => words))
}

const NAME_CHARS = 60

/** In few words: "Call Ann", "Send an email (to: ann@acme.example)". */
export function nameOfCall(call: ToolCall, language: InterfaceLanguage): string {
  const { title, fields = {} } = partsOf(call, language)
  const [label, words] = title
  const name = words || label[language]
  const [field] = fieldLines(fields)
  return shownInOneLine(field ? `${name} (${field.text})` : name, NAME_CHARS).text
}

type Labelled = [label: Texts, words: string]

interface CallParts {
  title: Labelled
  details: Labelled[]
  /** Arguments that are shown under their own names. */
  fields?: Record<string, unknown>
}

const OWN_TOOLS: Record<string, Texts> = {
  save_memory: { en: 'Remember this', zh: '记住这件事' },
  forget_memory: { en: 'Forget this', zh: '忘掉这件事' },
  update_meeting: { en: 'Change a meeting', zh: '修改会议记录' },
  save_to_knowledge: { en: 'Save to Knowledge', zh: '存入知识库' },
  add_file_to_knowledge: { en: 'File a document into Knowledge', zh: '把文件存入知识库' },
  follow_up: { en: 'Change the follow-ups', zh: '更新跟进事项' },
  update_scheduled_task: { en: 'Change a scheduled task', zh: '修改定时任务' },
  cancel_scheduled_task: { en: 'Delete a scheduled task', zh: '删除定时任务' },
  run_scheduled_task: { en: 'Run a scheduled task now', zh: '马上运行定时任务' },
}

function partsOf(call: HeldCall, language: InterfaceLanguage): CallParts {
  const { name, args } = call
  switch (name) {
    case 'add_todo':
      return { title: [{ en: 'Add a to-do', zh: '加一条待办' }, text(args.text)], details: [] }
    case 'complete_todo': {
      const isRemoved = args.remove === true
      const label = isRemoved
        ? { en: 'Remove this to-do', zh: '删掉这条待办' }
        : { en: 'Tick off this to-do', zh: '把这条待办标为完成' }
      return { title: [label, findTodo(text(args.todo))?.text ?? text(args.todo)], details: [] }
    }
    case 'schedule_task':
      return {
        title: [{ en: 'Set a reminder', zh: '定一个提醒' }, text(args.title)],
        details: [whenIs(args.spec, language), [{ en: 'What', zh: '内容' }, text(args.instruction)]],
      }
  }
  if (Object.hasOwn(OWN_TOOLS, name)) {
    return { title: [OWN_TOOLS[name]!, ''], details: whatIsMeant(call, language), fields: args }
  }
  const skill = parseSkillCall(call)
  const deed = skill && googleShortcut(skill)
  const { route, fields } = routeAndFields(call)
  return deed
    ? { title: [deed, ''], details: [[{ en: 'Call', zh: '操作' }, route]], fields }
    : { title: [{ en: 'Run', zh: '执行' }, route], details: [], fields }
}

/** What the arguments of one of the own tools only point to. */
function whatIsMeant({ name, args, cameWith }: HeldCall, language: InterfaceLanguage): Labelled[] {
  const task = name.endsWith('_scheduled_task') && findSchedule(text(args.task))
  if (task)
    return [[{ en: 'Task', zh: '任务' }, task.title], ...(args.spec ? [whenIs(args.spec, language)] : [])]
  const files = cameWith?.files ?? []
  if (name === 'add_file_to_knowledge' && files.length > 0) {
    return [[{ en: 'Attached', zh: '附件' }, files.map((file) => file.name).join(', ')]]
  }
  const pictures = [...(cameWith?.images ?? []), ...(args.with_image ? (cameWith?.earlierImages ?? []) : [])]
  if (name === 'save_to_knowledge' && pictures.length > 0) {
    return [[{ en: 'With pictures', zh: '附带图片' }, String(pictures.length)]]
  }
  return []
}

const whenIs = (spec: unknown, language: InterfaceLanguage): Labelled => [
  { en: 'When', zh: '时间' },
  timing(spec, language),
]

/** What makes no sense is shown as it is. */
function timing(spec: unknown, language: InterfaceLanguage): string {
  try {
    return specText(validateSpec(withLocalTime(spec)), language)
  } catch {
    return JSON.stringify(spec) ?? ''
  }
}

/** Which tool is called, in small letters: "gws · gmail · +send". */
export function routeOf(call: ToolCall): string {
  return routeAndFields(call).route.toLowerCase()
}

/** Google Workspace has one tool for all, and says in the arguments what it is to do. */
function routeAndFields(call: ToolCall): { route: string; fields: Record<string, unknown> } {
  const skill = parseSkillCall(call)
  if (!skill) return { route: call.name, fields: call.args }
  const { skillId, tool, inner } = skill
  if (!isGoogleRun(skill)) return { route: joined(' · ', skillId, tool), fields: inner }
  const { service, helper, resource, sub_resource, method, ...fields } = inner
  const resourceMethod = joined(' ', resource, sub_resource, method)
  return { route: joined(' · ', skillId, service, helper, resourceMethod), fields }
}

function joined(separator: string, ...parts: unknown[]): string {
  const words = parts.map((part) => text(part).trim())
  return words.filter(Boolean).join(separator)
}
