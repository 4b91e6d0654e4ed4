// Turns the output of coding agents into a reply in the assistant's own voice. What an agent prints is raw material: it
// speaks of itself, of its sandbox and of settings that mean nothing to the user.

import type { Texts } from '../../../shared/interface-language.ts'
import { errMsg, excerpt } from '../../../shared/text.ts'
import { langLine } from '../../assistant/conversation/reply-language.ts'
import { getAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { familiarity } from '../../assistant/persona/familiarity.ts'
import { personaText } from '../../assistant/persona/persona.ts'
import { FORMAT_GUIDE } from '../../assistant/prompt/instructions.ts'
import { inLanguage } from '../../assistant/reply/translate-reply.ts'
import { readModelReply } from '../../gateway/model-reply.ts'
import { assistChatRaw } from '../../gateway/models.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { findingsLabel, type Teamwork, writeUpInstructions } from './write-up-prompt.ts'

/** Of each report, so that the first one doesn't take the place of the last. */
const MOST_CHARS = 12_000
/** Of a report that the user reads as it is. */
const MOST_SHOWN_CHARS = 50_000

const DIGESTING: Texts = { en: 'Digesting the result…', zh: '正在整理结果…' }

/** Returns the reply to the user. If no model can write it, the reports of the agents stand in for it. */
export async function writeUp(
  turn: AgentTurn,
  reports: readonly string[],
  { status = DIGESTING, teamwork }: { status?: Texts; teamwork?: Teamwork } = {},
): Promise<string> {
  const { asked, language, signal } = turn
  turn.setStatus(turn.say(status))
  try {
    return await synthesizeAgentReply(turn, joined(reports, MOST_CHARS), teamwork)
  } catch (error) {
    signal.throwIfAborted()
    console.warn(`[bot] no model has written up what the agents found: ${errMsg(error)}`)
    const findings = joined(reports, MOST_SHOWN_CHARS)
    const cleaned = scrubAgentInternals(findings) || findings
    return await inLanguage(language, cleaned, { asked, sample: asked })
  } finally {
    turn.setStatus('')
  }
}

async function synthesizeAgentReply(
  { asked, language, signal, workspace }: AgentTurn,
  findings: string,
  teamwork?: Teamwork,
): Promise<string> {
  const persona = personaText(getAssistantSettings(), familiarity())
  const instructions = [...writeUpInstructions(workspace, teamwork), persona, FORMAT_GUIDE]
  const request = `My request:\n${asked}\n\n${findingsLabel(teamwork)}\n${findings}`
  const completion = await assistChatRaw(
    {
      temperature: 0.3,
      messages: [
        { role: 'system', content: instructions.filter(Boolean).join('\n\n') },
        { role: 'user', content: request },
        { role: 'system', content: langLine(language, [asked]) },
      ],
    },
    signal,
  )
  const reply = readModelReply(completion)?.said.trim()
  if (!reply) throw new Error('empty synthesis')
  return reply
}

function joined(reports: readonly string[], mostChars: number): string {
  const shortened = (report: string) =>
    report.length <= mostChars
      ? report
      : `${excerpt(report, 0, mostChars)}\n… [agent output truncated — ${report.length} chars total]`
  return reports.map(shortened).join('\n\n')
}

/** What a line contains that speaks of the agent's own surroundings, and not of the user's matter. */
const INTERNALS = [
  '/users/',
  '/.ombrel',
  'settings.local.json',
  'permission-blocked',
  'is permission',
  'allow write access',
  'from a session that can show the permission',
]

/** Removes the lines of an agent's output that mean nothing to the user. */
export function scrubAgentInternals(output: string): string {
  const isForUser = (line: string) => {
    const plain = line.toLowerCase()
    return !INTERNALS.some((words) => plain.includes(words))
  }
  return output
    .split('\n')
    .filter(isForUser)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
