// What the assistant says about agents in its own answers.

import { agentDisplayName } from '../../../shared/agent-profiles.ts'
import type { AgentHealth } from '../../../shared/contract/agents.ts'
import { textIn } from '../../../shared/interface-language.ts'
import { languageOfText } from '../../../shared/words/language-of-text.ts'
import { stateLine } from './pick-agent.ts'

const AGENT = '(?:agent|claude|gemini|antigravity|codex|cursor)'
const HANDED_ON = new RegExp(
  `(?:交给|派给|丢给).{0,8}?(?:后台|background)?\\s{0,4}${AGENT}|已经?[让叫].{0,6}(?:claude|gemini|codex|后台)|\\b(?:handed|handing (?:this|it|that))(?: (?:this|it|that))?(?: off)?(?: over)? to (?:an? |the )?(?:background )?${AGENT}|\\brunning (?:this|it) in the background`,
  'i',
)

/**
 * Whether an answer says that an agent is at work. Some models say so without having handed anything over.
 * @awaited
 */
export function claimsDelegation(answer: string): boolean {
  return HANDED_ON.test(answer)
}

/**
 * For the end of the assistant's answer when an agent would have done better and none is ready: how to get one.
 * @awaited
 */
export function noCliReminder(asked: string, agents: readonly AgentHealth[]): string {
  const language = languageOfText(asked)
  const installed = agents.find(({ found, state }) => found && state !== 'ready')
  if (!installed) {
    return textIn(language, {
      en: '\n\n💡 Install Claude Code, Codex, Antigravity, or Cursor and I can handle questions like this (news / research / data analysis / code) myself — see Team at the top of Chat (also under Settings → Agent team).',
      zh: '\n\n💡 装上 Claude Code、Codex、Antigravity 或 Cursor 后，这类问题（新闻/调研/数据分析/代码）我也能直接搞定 —— 见 Chat 顶部的 Team（Settings → Agent team 里也有）。',
    })
  }
  const name = agentDisplayName(installed.id)
  const line = stateLine(installed.id, agents, language)
  return textIn(language, {
    en: `\n\n💡 ${name}: ${line}. Once that is done I can handle questions like this (news / research / data analysis / code) myself.`,
    zh: `\n\n💡 ${name}：${line}。弄好后这类问题（新闻/调研/数据分析/代码）我就能直接搞定。`,
  })
}
