// What the user reads when an agent has failed. The assistant then answers by itself, so the reason stands above its answer.

import {
  AGENT_PROFILES,
  type AgentCondition,
  type AgentId,
  agentDisplayName,
  agentStateLine,
  quotaBack,
} from '../../../shared/agent-profiles.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { counted } from '../../../shared/counts.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { AgentFailure, type FailureReason, type Wanted } from '../../agents/output/agent-failure.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import type { AgentTurn } from '../agent-turn.ts'

export function isOutOfQuota(error: unknown): boolean {
  return error instanceof AgentFailure && error.reason.kind === 'quota'
}

/** An agent hasn't begun, because of its folder. */
export class FolderProblem extends ErrorForUser {}

export interface LegFailure {
  /** For the card of the run. */
  cardLine: string
  /** The opening of the assistant's own answer, with an empty line at its end. */
  note: string
}

/** Describes why an agent has failed. */
export function legFailure(
  error: unknown,
  agent: AgentId,
  { say, workspace }: Pick<AgentTurn, 'say' | 'workspace'>,
): LegFailure {
  const { reason, handOver = '' } = reasonOf(error, agent, workspace)
  const why = say(reason)
  const condition = error instanceof AgentFailure && conditionAfter(error.reason)
  return {
    cardLine: condition ? say(agentStateLine(agent, condition)) : why.replace(/[.。]$/, ''),
    note: `${why}${handOver && say(handOver)}\n\n`,
  }
}

/** The state of an agent that can't work before the user has done something, or before its quota is back. */
function conditionAfter(reason: FailureReason): AgentCondition | null {
  if (reason.kind === 'quota') return { state: 'quota', resumesAt: reason.resetsAt ?? undefined }
  if (reason.kind === 'login') return { state: 'needs_login' }
  return reason.kind === 'outdated' ? { state: 'unsupported' } : null
}

interface Reason {
  reason: Texts
  /** What leads from the reason to the assistant's answer. */
  handOver?: Texts
}

const MEANWHILE: Texts = { en: " Here's my own take meanwhile:", zh: '这次我先直接答：' }

function reasonOf(error: unknown, agent: AgentId, workspace: Workspace | null): Reason {
  if (error instanceof FolderProblem) return { reason: error.texts, handOver: MEANWHILE }
  const { name, install, login } = AGENT_PROFILES[agent]
  const failure: FailureReason = error instanceof AgentFailure ? error.reason : { kind: 'other' }
  switch (failure.kind) {
    case 'quota': {
      const { resetsAt, back: inItsWords } = failure
      const inWords = inItsWords && { en: `back ${inItsWords}`, zh: `${inItsWords} 恢复` }
      const back = resetsAt === null ? inWords : quotaBack(resetsAt)
      return {
        reason: {
          en: `${name} is out of quota for now (its own limit${back && `, ${back.en}`})`,
          zh: `${name} 这会儿的额度用完了（它自己的限制${back && `，${back.zh}`}）`,
        },
        handOver: { en: " — here's my own take:", zh: '，这条我先直接答：' },
      }
    }
    case 'outdated': {
      // The older versions of the others can't update themselves.
      const update = agent === 'claude' ? 'claude update' : install
      const { needs } = failure
      return {
        reason: {
          en: `${name} needs an update first${needs && ` (${needs} or newer)`} — run \`${update}\` in a terminal, then send this again.`,
          zh: `${name} 需要升级一下${needs && `（${needs} 以上才行）`}——在终端里跑 \`${update}\`，完了再发我一次。`,
        },
        handOver: { en: " Here's my own take meanwhile:", zh: '这条我先直接答：' },
      }
    }
    case 'login': {
      const isClaude = agent === 'claude'
      if (!failure.hasExpired) {
        return {
          reason: {
            en: `One small step first 🙂 ${name} needs a sign-in — run \`${login}\` in a terminal on this Mac, then send me the task again. Everyday questions I can keep answering right away in the meantime.`,
            zh: `这个先记着，等一小步就绪就做 🙂 ${name} 需要先登录一下——在这台电脑终端里跑 \`${login}\` 登录完再发我一次就行。这期间日常问题我直接答，不用等它。`,
          },
        }
      }
      return {
        reason: {
          en: `One small step first 🙂 ${name} needs a fresh sign-in (its session simply timed out) — run ${isClaude ? '`claude`, then `/login`' : `\`${login}\``} in a terminal on this Mac, then send me the task again. Everyday questions I can keep answering right away in the meantime.`,
          zh: `这个先记着，等一小步就绪就做 🙂 ${name} 需要重新登录一下（它的会话到期了，正常现象）——在这台电脑终端里跑 ${isClaude ? '`claude`（进去后 `/login`）' : `\`${login}\``} 登录完再发我一次就行。这期间日常问题我直接答，不用等它。`,
        },
      }
    }
    case 'retired':
      return {
        reason: {
          en: "Google has retired Gemini CLI for personal accounts — install Antigravity and run `agy` once in a terminal to sign in, and I'll use it from then on.",
          zh: 'Google 已经停用了个人账号的 Gemini CLI，换成 Antigravity 就能接着用：装好后终端里跑一次 `agy` 登录。',
        },
        handOver: { en: " For now, here's my own take:", zh: '这次我先直接答：' },
      }
    case 'sandbox':
      return {
        reason: {
          en: `${name} can only run commands here with the programs bubblewrap and socat, which keep it inside its folder — install them, or set the workspace to "can edit files".`,
          zh: `${name} 要装好 bubblewrap 和 socat 这两个程序才能在这里跑命令，它们保证它不动文件夹以外的东西——装上它们，或把工作区改成「可改文件」。`,
        },
        handOver: MEANWHILE,
      }
    case 'unfenced':
      return {
        reason: {
          en: `Nothing on this computer keeps ${name} from changing files, so it can't work where they may only be read — ask another teammate.`,
          zh: `这台电脑上没有什么能拦住 ${name} 改文件，所以只能读文件的活儿它做不了——换个队友来做吧。`,
        },
        handOver: MEANWHILE,
      }
    case 'timeout': {
      const { minutes } = failure
      return {
        reason: {
          en: `${name} ran for ${counted(minutes, 'minute')} without finishing, so I stopped it — try a smaller piece of the task.`,
          zh: `${name} 跑了 ${minutes} 分钟还没结束，我先停了它——试试把任务拆小一点。`,
        },
        handOver: MEANWHILE,
      }
    }
    case 'permission':
      return permissionReason(failure.wanted, agent, workspace)
    case 'fence':
    case 'other':
      return {
        reason: { en: `${name} didn't come through this time`, zh: `${name} 这次没跑起来` },
        handOver: { en: ", so here's my own take:", zh: '，我先直接答：' },
      }
  }
}

/** The agent wanted to do what it may not do, and nobody was there to allow it. */
function permissionReason(wanted: Wanted, agent: AgentId, workspace: Workspace | null): Reason {
  const deed =
    wanted === 'command'
      ? { en: 'run a command', zh: '跑一条命令' }
      : { en: 'use a tool it has no permission for', zh: '用一个它没权限的工具' }
  const twice = agent === 'gemini' ? { en: ' (twice)', zh: '（两次都是）' } : { en: '', zh: '' }
  const name = agentDisplayName(agent)
  const stopped = {
    en: `${name} wanted to ${deed.en}, which the background mode can't approve, so it stopped${twice.en}.`,
    zh: `${name} 想${deed.zh}，后台模式批不了，它就停了${twice.zh}。`,
  }
  const hint = wanted === 'tool' ? null : levelHint(workspace)
  if (hint) {
    return {
      reason: { en: `${stopped.en} ${hint.en}`, zh: `${stopped.zh}${hint.zh}` },
      handOver: MEANWHILE,
    }
  }
  return {
    reason: {
      en: `${stopped.en} A task like this goes better in a terminal`,
      zh: `${stopped.zh}这类任务在终端里跑它更顺`,
    },
    handOver: { en: "; here's my own take meanwhile:", zh: '；这次我先直接答：' },
  }
}

function levelHint(workspace: Workspace | null): Texts | null {
  if (workspace?.level === 'read') {
    return {
      en: `Workspace "${workspace.name}" is read-only: set it to "can edit files" on the Workspaces page to change files, or "can edit and run commands" for commands.`,
      zh: `工作区「${workspace.name}」是只读的：要改文件就到「工作区」页面改成「可改文件」，要跑命令就改成「可改并跑命令」。`,
    }
  }
  if (workspace?.level === 'edit') {
    return {
      en: `Workspace "${workspace.name}" does not allow commands: set it to "can edit and run commands" on the Workspaces page if it needs them.`,
      zh: `工作区「${workspace.name}」现在不允许跑命令：需要的话到「工作区」页面改成「可改并跑命令」。`,
    }
  }
  return null
}
