// Describes in a few words what an agent has just done.

import type { Texts } from '../../../shared/interface-language.ts'
import { clip, inOneLine } from '../../../shared/text.ts'
import type { AgentStep, StepFault } from './agent-output.ts'

/** Tools that agents use to organise their own work, which mean nothing to the user. */
const HIDDEN =
  /^(?:ToolSearch|Todo(?:Write|Read)|Task(?:Create|Get|Update|List|Output|Stop)?|Agent|EnterPlanMode|ExitPlanMode|AskUserQuestion|Monitor)$/

/** Returns null for a step that isn't shown. Of those that have failed, only commands are. */
export function stepLabel({ tool, detail, fault }: AgentStep, say: (texts: Texts) => string): string | null {
  if (HIDDEN.test(tool) || (fault && tool !== 'Bash')) return null
  if (tool.startsWith('mcp__')) return serverToolLabel(tool, say)

  const what = detail.trim()
  switch (tool) {
    case 'WebSearch': {
      const query = short(what, 70)
      return what
        ? say({ en: `Searched "${query}"`, zh: `搜索「${query}」` })
        : say({ en: 'Searched the web', zh: '搜了一下' })
    }
    case 'WebFetch':
      return what
        ? say({ en: `Read ${host(what)}`, zh: `读了网页 ${host(what)}` })
        : say({ en: 'Read a page', zh: '读了一个网页' })
    case 'Read':
    case 'NotebookRead':
      return say({ en: `Read ${fileName(what)}`, zh: `读了 ${fileName(what)}` })
    case 'Glob':
    case 'Grep':
    case 'LS': {
      const sought = short(what, 60)
      return what
        ? say({ en: `Looked for ${sought}`, zh: `找了 ${sought}` })
        : say({ en: 'Looked through files', zh: '翻了一下文件' })
    }
    case 'Bash':
      return say(commandLabel(short(what, 70), fault))
    case 'Edit':
    case 'MultiEdit':
    case 'Write':
    case 'NotebookEdit':
      return say({ en: `Edited ${fileName(what)}`, zh: `改了 ${fileName(what)}` })
    default:
      return what ? `${tool}: ${short(what, 60)}` : tool
  }
}

function commandLabel(command: string, fault?: StepFault): Texts {
  if (fault === 'not run') return { en: `Couldn't run ${command}`, zh: `没能运行 ${command}` }
  if (fault) return { en: `Ran ${command}, which failed`, zh: `运行了 ${command}，没有成功` }
  return { en: `Ran ${command}`, zh: `运行了 ${command}` }
}

/**
 * Describes a tool of a connected server, which has a name like "mcp__<server>__<tool>". The names of Ombrel's own
 * tools contain a skill: "mcp__ombrel__<skill>__<tool>".
 */
function serverToolLabel(tool: string, say: (texts: Texts) => string): string {
  const [, server = '', ...rest] = tool.split('__')
  if (server === 'ombrel' && rest[0] === 'ombrel')
    return say({ en: 'Used an Ombrel tool', zh: '用了 Ombrel 的工具' })
  const [name, ...words] = server === 'ombrel' ? [rest[0] || 'ombrel', ...rest.slice(1)] : [server, ...rest]
  const action = words.join(' ').replaceAll('_', ' ')
  return say({ en: `Used ${name}`, zh: `用了 ${name}` }) + (action && ` · ${action}`)
}

function short(text: string, length: number): string {
  return clip(inOneLine(text), length)
}

function fileName(path: string): string {
  return path.split('/').findLast(Boolean) ?? path
}

function host(address: string): string {
  return URL.parse(address)?.host.replace(/^www\./, '') || short(address, 60)
}
