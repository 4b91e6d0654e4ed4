// The coding agents that Ombrel can hand work to.

import { shortDateIn, timeOfDay } from './dates/day-labels.ts'
import type { Texts } from './interface-language.ts'

export type AgentId = 'claude' | 'gemini' | 'codex' | 'cursor'

interface AgentProfile {
  name: string
  /** Two letters for the agent's badge. */
  short: string
  color: string
  /** What the agent is good at. */
  tagline: Texts
  /** The program that the user runs in a terminal. */
  command: string
  /** The word that follows "@" in a message. */
  mention: string
  /** What the user types in a terminal to install the agent: the maker's own command, since it downloads a program and runs it. */
  install: string
  /** What the user types in a terminal to sign the agent in. */
  login: string
  /** What the user must have before they install the agent. */
  needs: Texts
}

export const AGENT_PROFILES: Record<AgentId, AgentProfile> = {
  claude: {
    name: 'Claude Code',
    short: 'CC',
    color: '#B5582F',
    tagline: { en: 'Code, repositories, files and deep research', zh: '代码、仓库、文件和深度研究' },
    command: 'claude',
    mention: 'claude',
    install: 'curl -fsSL https://claude.ai/install.sh | bash',
    login: 'claude',
    needs: {
      en: 'A Claude Pro or Max subscription (or an API key)',
      zh: 'Claude Pro 或 Max 订阅（或 API key）',
    },
  },
  // Antigravity took the place of the Gemini program, whose id it keeps.
  gemini: {
    name: 'Antigravity',
    short: 'Ag',
    color: '#3B6FD8',
    tagline: { en: 'Research, the web and files', zh: '研究、网页与文件' },
    command: 'agy',
    mention: 'antigravity',
    install: 'curl -fsSL https://antigravity.google/cli/install.sh | bash',
    login: 'agy',
    needs: { en: 'A Google account', zh: 'Google 账号' },
  },
  codex: {
    name: 'Codex CLI',
    short: 'Cx',
    color: '#2B2B2B',
    tagline: { en: 'Code and data tasks', zh: '代码与数据任务' },
    command: 'codex',
    mention: 'codex',
    install: 'npm install -g @openai/codex',
    login: 'codex login',
    needs: {
      en: 'Node.js, and a ChatGPT Plus, Pro or Team account (or an API key)',
      zh: 'Node.js，以及 ChatGPT Plus / Pro / Team 账号（或 API key）',
    },
  },
  cursor: {
    name: 'Cursor Agent',
    short: 'Cu',
    color: '#5B5BD6',
    tagline: { en: 'Code tasks', zh: '代码任务' },
    command: 'cursor-agent',
    mention: 'cursor',
    install: 'curl https://cursor.com/install -fsS | bash',
    login: 'cursor-agent login',
    needs: { en: 'A Cursor account', zh: 'Cursor 账号' },
  },
}

export function isAgentId(value: unknown): value is AgentId {
  return typeof value === 'string' && Object.hasOwn(AGENT_PROFILES, value)
}

/** The order in which people see the agents. */
export const AGENT_ORDER: readonly AgentId[] = ['claude', 'codex', 'gemini', 'cursor']

export function agentDisplayName(id: AgentId): string {
  return AGENT_PROFILES[id].name
}

/** Whether an agent can take work now. */
export interface AgentCondition {
  state: 'missing' | 'needs_login' | 'unsupported' | 'quota' | 'ready'
  /** When an agent that is out of quota can work again, if that is known. */
  resumesAt?: number
  /** Why an agent is unsupported: Google has retired its program, or the program doesn't run. Otherwise it is too old. */
  why?: 'retired' | 'broken'
}

/** Why an agent can't take work now, and what helps; empty when it can. */
export function agentStateLine(id: AgentId, condition: AgentCondition): Texts {
  const { command } = AGENT_PROFILES[id]
  const lines: Record<AgentCondition['state'], Texts> = {
    ready: { en: '', zh: '' },
    missing: {
      en: `Not installed — install it and run ${command} once in a terminal`,
      zh: `未安装 — 装好后在终端里跑一次 ${command}`,
    },
    needs_login: {
      en: `Needs sign-in — run ${command} once in a terminal`,
      zh: `需要登录 — 在终端里跑一次 ${command}`,
    },
    unsupported: unsupportedLine(command, condition.why),
    quota: quotaLine(condition.resumesAt),
  }
  return lines[condition.state]
}

function unsupportedLine(command: string, why: AgentCondition['why']): Texts {
  if (why === 'retired') {
    return {
      en: 'Google retired Gemini CLI — install Antigravity and run agy once in a terminal',
      zh: 'Google 已停用 Gemini CLI — 装 Antigravity 后在终端里跑一次 agy',
    }
  }
  if (why === 'broken') {
    return {
      en: `Found ${command}, but it does not run — reinstall it`,
      zh: `找到了 ${command}，但它没法运行 — 重新装一次`,
    }
  }
  return { en: 'Too old — update it', zh: '版本太旧，请更新' }
}

/** A time that is further away is shown with its date, since the time alone could be taken for today's. */
const NEEDS_DATE_MS = 20 * 60 * 60 * 1000

function quotaLine(resumesAt?: number): Texts {
  const back = quotaBack(resumesAt)
  return { en: `Out of quota — ${back.en}`, zh: `额度用完，${back.zh}` }
}

/** Says when an agent that is out of quota can work again. */
export function quotaBack(resumesAt?: number): Texts {
  if (resumesAt === undefined) return { en: 'back later', zh: '稍后恢复' }
  const time = timeOfDay(new Date(resumesAt))
  if (resumesAt - Date.now() <= NEEDS_DATE_MS) return { en: `back at ${time}`, zh: `${time} 恢复` }
  return {
    en: `back ${shortDateIn('en', resumesAt)} ${time}`,
    zh: `${shortDateIn('zh', resumesAt)} ${time} 恢复`,
  }
}
