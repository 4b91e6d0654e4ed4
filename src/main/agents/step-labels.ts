// Says in a few words what an agent just did, in the language of the conversation.

import { clip, inOneLine } from '../../shared/text.ts'

/** The agents' own bookkeeping, which tells the user nothing. */
const HIDDEN = new Set([
  'ToolSearch',
  'TodoWrite',
  'TodoRead',
  'Task',
  'EnterPlanMode',
  'ExitPlanMode',
  'AskUserQuestion',
  'Monitor',
])

/** Null for a step that is not worth a line. */
export function stepLabel(tool: string, detail: string, isChinese: boolean): string | null {
  if (HIDDEN.has(tool)) return null
  const say = (english: string, chinese: string) => (isChinese ? chinese : english)
  if (tool.startsWith('mcp__')) return serverToolLabel(tool, say)

  const what = detail.trim()
  switch (tool) {
    case 'WebSearch': {
      const query = short(what, 70)
      return what ? say(`Searched "${query}"`, `搜索「${query}」`) : say('Searched the web', '搜了一下')
    }
    case 'WebFetch':
      return what ? say(`Read ${host(what)}`, `读了网页 ${host(what)}`) : say('Read a page', '读了一个网页')
    case 'Read':
    case 'NotebookRead':
      return say(`Read ${fileName(what)}`, `读了 ${fileName(what)}`)
    case 'Glob':
    case 'Grep':
    case 'LS': {
      const sought = short(what, 60)
      return what
        ? say(`Looked for ${sought}`, `找了 ${sought}`)
        : say('Looked through files', '翻了一下文件')
    }
    case 'Bash':
      return say(`Ran ${short(what, 70)}`, `运行了 ${short(what, 70)}`)
    case 'Edit':
    case 'MultiEdit':
    case 'Write':
    case 'NotebookEdit':
      return say(`Edited ${fileName(what)}`, `改了 ${fileName(what)}`)
    default:
      return what ? `${tool}: ${short(what, 60)}` : tool
  }
}

/** Tools of connected servers are called "mcp__<server>__<tool>"; Ombrel's own put the skill in between. */
function serverToolLabel(tool: string, say: (english: string, chinese: string) => string): string {
  const [, server = '', ...rest] = tool.split('__')
  if (server === 'ombrel' && rest[0] === 'ombrel') return say('Used an Ombrel tool', '用了 Ombrel 的工具')
  const [name, ...words] = server === 'ombrel' ? [rest[0] || 'ombrel', ...rest.slice(1)] : [server, ...rest]
  const action = words.join(' ').replaceAll('_', ' ')
  return say(`Used ${name}`, `用了 ${name}`) + (action && ` · ${action}`)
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
