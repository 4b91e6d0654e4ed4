// What the user has connected: the skills of the local service, which two tools reach.

import type { Texts } from '../../../shared/interface-language.ts'
import { isStartCancelled } from '../../../shared/meetings/start-failure.ts'
import { errMsg } from '../../../shared/text.ts'
import { isRecord, parsedJson, record, text, trimmed } from '../../../shared/untrusted.ts'
import { getDisabledSkills } from '../../foundation/settings.ts'
import { startRecording } from '../../recording/start-stop.ts'
import { markAppAssistantEnd } from '../../recording/unexpected-end.ts'
import { AnswerLost } from '../../service/local-service.ts'
import { skillBlockReason } from '../../service/skills.ts'
import { mcpToolCall } from '../../service/tool-client.ts'
import { eventBehind } from '../approvals/event-behind.ts'
import { asksForSkill } from '../trust/asked-for.ts'
import { markOthersWords } from '../trust/others-words.ts'
import { speaksOf } from '../trust/speaks-of.ts'
import { readsGoogleDocument } from './google-calls.ts'
import {
  addsOwnEvent,
  isNoteTaker,
  isRecording,
  othersWordsIn,
  parseSkillCall,
  reminderDeed,
  type SkillCall,
  skillSpoke,
  skillToolWrites,
} from './skill-calls.ts'
import { type Args, cut, did, didNot, type Tool, type ToolResult, unsure } from './tool.ts'

const CATALOGUE_MS = 15_000
const CALL_MS = 90_000
const MOST_FOUND = 8
const MOST_CHARS = 4000
const MOST_DOCUMENT_CHARS = 30_000

export const discoverSkills: Tool = {
  name: 'discover_skills',
  description:
    "Search the catalog of skills (the user's connected tools on this Mac): gws (Google Workspace: Calendar, Drive, Docs, Sheets), apple-calendar, apple-reminders, slack, notion, github, telegram, the meeting note-taker, the wiki, and more. Returns matching skills with their ids and tools. Use this whenever you're unsure which skill or tool to call.",
  parameters: {
    type: 'object',
    properties: {
      query: {
        type: 'string',
        description: 'What you want to do, e.g. "create a reminder" or "send an email"',
      },
    },
    required: ['query'],
  },
  status: { en: 'Finding the right tool…', zh: '正在查找工具…' },
  writes: false,
  async run({ query }, turn) {
    // Servers describe their own tools.
    markOthersWords(turn, 'atHand')
    const wanted = { query: trimmed(query), limit: MOST_FOUND }
    const answer = await mcpToolCall('ombrel__discover', wanted, CATALOGUE_MS)
    return answer.isError ? didNot(answer.text) : did(cut(usableSkills(answer.text), MOST_CHARS))
  },
}

const ADDS = /^(?:create|add|new)$/

const NOT_CONNECTED =
  'These are installed but have no key or account yet. NEVER call them: say the tool is not connected and END your reply with the chip line `>>> [connect:<id>] Connect <name>` (one per tool, max 3) — it opens the connect dialog for the user.'

/** Leaves out what the user has switched off, and sets apart what has no account yet. */
function usableSkills(catalogue: string): string {
  const found = record(parsedJson(catalogue))
  if (!Array.isArray(found.skills)) return catalogue
  const off = getDisabledSkills()
  const on = found.skills.filter(isRecord).filter(({ id }) => typeof id === 'string' && !off.includes(id))
  const skills = on.filter(({ status }) => status !== 'needs_auth')
  const unconnected = on
    .filter((skill) => !skills.includes(skill))
    .map(({ id, name }) => ({ id, name: name || id }))
  return JSON.stringify({
    // First, because the end of a long list is cut off.
    ...(unconnected.length > 0 && { not_connected: unconnected, not_connected_note: NOT_CONNECTED }),
    ...found,
    skills,
    returned: skills.length,
  })
}

export const callSkill: Tool = {
  name: 'call_skill',
  description:
    "Execute one tool from a connected skill, e.g. skill_id 'apple-reminders' tool_name 'create_reminder'. Omit tool_name (or pass '') to list the skill's tools and their parameter schemas first.",
  parameters: {
    type: 'object',
    properties: {
      skill_id: { type: 'string', description: 'Skill id from discover_skills' },
      tool_name: {
        type: 'string',
        description: "The tool to run; omitted or '' lists the skill's tools",
      },
      arguments: {
        type: 'object',
        description: "The tool's arguments, matching its schema",
        additionalProperties: true,
      },
    },
    required: ['skill_id'],
  },
  status: (args) => statusOf(skillCallOf(args)),
  writes: (args) => skillToolWrites(skillCallOf(args)),
  async isGrave(args, turn) {
    const call = skillCallOf(args)
    if (isRecording(call)) return !speaksOf('recording', turn)
    // Nobody but the user gets it.
    if (/^\+?send/.test(text(call.inner.helper ?? call.tool))) return false
    if (addsOwnEvent(call) || ADDS.test(reminderDeed(call))) return false
    if (reminderDeed(call) === 'complete' && speaksOf('finishing', turn)) return false
    const event = await eventBehind({ name: 'call_skill', args })
    return !asksForSkill(call, turn, event?.title)
  },
  isAskedFor(args, turn) {
    const call = skillCallOf(args)
    if (isRecording(call)) return speaksOf('recording', turn)
    if (addsOwnEvent(call)) return speaksOf('events', turn)
    return ADDS.test(reminderDeed(call)) && (speaksOf('reminders', turn) || speaksOf('todos', turn))
  },
  async run(args, turn) {
    const call = skillCallOf(args)
    if (isNoteTaker(call, 'start_session')) return startMeeting(call.inner)
    const hindrance = await skillBlockReason(call.skillId)
    if (hindrance) return didNot(`Skill unavailable: ${hindrance}`)
    // Or the user would be told that some other assistant has ended the meeting.
    if (isNoteTaker(call, 'end_session')) await markAppAssistantEnd(trimmed(call.inner.session_id))

    const answer = await reach(call)
    if (!answer) return unsure(NO_ANSWER)
    if (skillSpoke(answer)) markOthersWords(turn, othersWordsIn(call))
    const words = cut(answer.text, readsGoogleDocument(call) ? MOST_DOCUMENT_CHARS : MOST_CHARS)
    return answer.isError ? didNot(`Skill error: ${words}`) : did(words)
  },
}

function skillCallOf(args: Args): SkillCall {
  return parseSkillCall({ name: 'call_skill', args })!
}

const NO_ANSWER =
  'The tool gave no answer in time, so it may have gone through or not. Do NOT call it again: tell the user plainly, and ask them to check.'

/** Null when a call that changes something was begun and nobody knows what came of it. */
async function reach(call: SkillCall): Promise<{ text: string; isError: boolean } | null> {
  const { skillId, tool, inner } = call
  try {
    const sent = { skill_id: skillId, tool_name: tool, arguments: inner }
    return await mcpToolCall('ombrel__call', sent, CALL_MS)
  } catch (error) {
    if (skillToolWrites(call) && error instanceof AnswerLost) return null
    throw error
  }
}

const NAMES: Record<string, Texts> = {
  gws: { en: 'Google Workspace', zh: 'Google 服务' },
  'apple-calendar': { en: 'Apple Calendar', zh: '苹果日历' },
  'apple-reminders': { en: 'Apple Reminders', zh: '提醒事项' },
  slack: { en: 'Slack', zh: 'Slack' },
  notion: { en: 'Notion', zh: 'Notion' },
  github: { en: 'GitHub', zh: 'GitHub' },
  telegram: { en: 'Telegram', zh: 'Telegram' },
  'note-taker': { en: 'meeting notes', zh: '会议记录' },
  wiki: { en: 'the wiki', zh: '维基' },
}

function statusOf({ skillId, tool }: SkillCall): Texts {
  const name = Object.hasOwn(NAMES, skillId) ? NAMES[skillId]! : { en: skillId, zh: skillId }
  const detail = tool && ` (${tool})`
  return { en: `Using ${name.en}${detail}…`, zh: `正在调用 ${name.zh}${detail}…` }
}

const CONFIRMED =
  'The user confirmed the recording consent notice. Ombrel does not announce itself to the other participants — if they have not said so, remind them once to tell everyone on the call.'
const DISMISSED =
  'The user dismissed the recording consent notice, so the recording was NOT started. Do not retry unless they ask again.'

/** In place of the skill's own start, which would record without asking the user. */
async function startMeeting(wanted: SkillCall['inner']): Promise<ToolResult> {
  const title = trimmed(wanted.title) || 'Untitled meeting'
  const [language, wiki] = [wanted.language, wanted.wiki].map((value) => trimmed(value) || undefined)
  try {
    const { sessionId } = await startRecording({ title, language, wiki, source: 'assistant' })
    return did(
      JSON.stringify({ status: 'recording', session_id: sessionId, title, consent_notice: CONFIRMED }),
    )
  } catch (error) {
    return didNot(isStartCancelled(error) ? DISMISSED : `Skill error: ${errMsg(error)}`)
  }
}
