// Puts every way in which a tool server can fail into a sentence for the user, who also reads where to mend it.

import { type Texts, textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { CONNECTION_CLOSED, factsOf, METHOD_NOT_FOUND, REQUEST_TIMED_OUT } from './protocol-library.ts'
import type { McpServerConfig } from './server-list.ts'
import { quoted } from './server-secrets.ts'
import { hasTokens, signInLapsed } from './sign-in-records.ts'

export type ProblemKind =
  | 'config'
  | 'start'
  | 'timeout'
  | 'unreachable'
  | 'not-mcp'
  | 'sign-in'
  | 'token'
  | 'registration'
  | 'cancelled'
  | 'forbidden'
  | 'busy'
  | 'server'
  | 'other'

/**
 * Its texts hold no secret. The assistant reads the message, and the settings show the same in the user's language, or `inSettings`
 * if the message would only lead to where the user already is.
 */
export class McpProblem extends Error {
  readonly kind: ProblemKind
  readonly inSettings: Texts
  /** The message without what the server has said. */
  readonly ownWords: string

  /** `said` is the quote of the server with which the message ends. */
  constructor(kind: ProblemKind, texts: Texts, { inSettings = texts, said = { en: '', zh: '' } } = {}) {
    super(texts.en + said.en)
    this.name = 'McpProblem'
    this.kind = kind
    this.inSettings = { en: inSettings.en + said.en, zh: inSettings.zh + said.zh }
    this.ownWords = texts.en
  }
}

export const shownProblem = ({ inSettings }: McpProblem) => textIn(resolveUiLanguage(), inSettings)

/** How a sign-in in the browser ends without success. "needed" also stands for one that Ombrel may not begin by itself. */
export class SignInEnded extends Error {
  readonly reason: 'needed' | 'cancelled' | 'repeated' | 'timed-out'

  constructor(reason: SignInEnded['reason']) {
    super(`sign-in ${reason}`)
    this.name = 'SignInEnded'
    this.reason = reason
  }
}

const WHERE = 'Settings → MCP servers'
const WHERE_ZH = '「设置 → MCP 服务器」'
/** The longest quote of a program that could not be started. */
export const LONGEST_START_QUOTE = 400

const CERTIFICATE = /CERT|SELF_SIGNED|UNABLE_TO_VERIFY/i
const NO_SUCH_NAME = ['ENOTFOUND', 'EAI_AGAIN']
const NO_CONNECTION = [
  'ECONNREFUSED',
  'ECONNRESET',
  'ETIMEDOUT',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'UND_ERR_CONNECT_TIMEOUT',
  'UND_ERR_HEADERS_TIMEOUT',
  'UND_ERR_SOCKET',
]
const NETWORK_WORDS = /fetch failed|network|socket hang up|terminated/i

/** `stderr` is what the program of a server has last said about itself. */
export function problemOf(error: unknown, cfg: McpServerConfig, stderr = ''): McpProblem {
  if (error instanceof McpProblem) return error
  return (
    signInProblem(error, cfg) ??
    answerProblem(error, cfg) ??
    (cfg.command ? startProblem(error, cfg, stderr) : addressProblem(error, cfg))
  )
}

/** Returns the status of the HTTP answer that an error stands for; -1 if the answer had an unexpected type. */
export function statusOf(error: unknown): number | undefined {
  return factsOf(error).status
}

export function hasOwnToken({ headers = {} }: McpServerConfig): boolean {
  return Object.keys(headers).some((name) => name.toLowerCase() === 'authorization')
}

function signInProblem(error: unknown, cfg: McpServerConfig): McpProblem | null {
  const { id, name, url = '' } = cfg
  const reason = error instanceof SignInEnded ? error.reason : null
  if (reason === 'cancelled')
    return new McpProblem('cancelled', {
      en: `Sign-in to ${name} was not finished.`,
      zh: `没有完成 ${name} 的登录。`,
    })
  if (reason === 'timed-out') {
    return new McpProblem('cancelled', {
      en: `Sign-in to ${name} was not finished in the browser. Choose Sign in to try again.`,
      zh: `没有在浏览器里完成 ${name} 的登录。请点「登录」重试。`,
    })
  }
  if (/dynamic client registration/i.test(errMsg(error))) {
    return new McpProblem('registration', {
      en: `${name} only lets apps it already knows sign in, so Ombrel cannot sign in to it on its own. If it offers a personal access token or API key, paste that into the token field instead.`,
      zh: `${name} 只让它认识的应用登录，所以 Ombrel 没法自己登录。如果它提供个人访问令牌或 API 密钥，请把它粘贴到令牌一栏。`,
    })
  }
  if (reason === 'repeated') {
    return new McpProblem('sign-in', {
      en: `${name} asked for the sign-in again as soon as it was done, so Ombrel stopped there. Try Sign in once more — or paste a token under ${WHERE} if it gave you one.`,
      zh: `刚登录完，${name} 又要求登录，所以 Ombrel 停了下来。请再点一次「登录」；如果它给了你令牌，也可以在${WHERE_ZH}里粘贴。`,
    })
  }
  const { isUnauthorized, status } = factsOf(error)
  if (reason !== 'needed' && !isUnauthorized && status !== 401) return null
  if (hasOwnToken(cfg)) {
    return new McpProblem('token', {
      en: `${name} did not accept the token. Check it under ${WHERE}.`,
      zh: `${name} 不接受这个令牌。请在${WHERE_ZH}里检查。`,
    })
  }
  if (hasTokens(id, url) || signInLapsed(id, url)) {
    return new McpProblem(
      'sign-in',
      {
        en: `${name} needs you to sign in again. Open ${WHERE} and choose Sign in.`,
        zh: `${name} 需要你重新登录。请打开${WHERE_ZH}，点「登录」。`,
      },
      {
        inSettings: {
          en: `${name} needs you to sign in again. Choose Sign in.`,
          zh: `${name} 需要你重新登录。请点「登录」。`,
        },
      },
    )
  }
  return new McpProblem(
    'sign-in',
    {
      en: `${name} needs you to sign in. Open ${WHERE} and choose Sign in — or paste a token there if it gave you one.`,
      zh: `${name} 需要你登录。请打开${WHERE_ZH}，点「登录」；如果它给了你令牌，也可以在那里粘贴。`,
    },
    {
      inSettings: {
        en: `${name} needs you to sign in. Choose Sign in — or Edit, to paste a token if it gave you one.`,
        zh: `${name} 需要你登录。请点「登录」；如果它给了你令牌，请点「编辑」并粘贴。`,
      },
    },
  )
}

function answerProblem(error: unknown, cfg: McpServerConfig): McpProblem | null {
  const { name } = cfg
  const { status, protocolCode } = factsOf(error)
  if (protocolCode === REQUEST_TIMED_OUT) {
    return new McpProblem('timeout', {
      en: `${name} took too long to answer.`,
      zh: `${name} 太久没有回应。`,
    })
  }
  if (status === undefined) return null
  if (status >= 300 && status < 400) {
    // Nothing was sent there: the user's key is meant for the address that they have entered.
    const [address = ''] = /https?:\S+/.exec(errMsg(error)) ?? []
    return new McpProblem(
      'not-mcp',
      {
        en: `${name} sends requests on to another address. If the server is there now, enter that address under ${WHERE}.`,
        zh: `${name} 把请求转到了另一个地址。如果服务器确实搬到了那里，请在${WHERE_ZH}里填写新地址。`,
      },
      { said: quoted(cfg, address) },
    )
  }
  if (status === 403) {
    return new McpProblem('forbidden', {
      en: `${name} says this account is not allowed to do that.`,
      zh: `${name} 说这个账号没有权限这样做。`,
    })
  }
  if (status === 429) {
    return new McpProblem('busy', {
      en: `${name} is asking for a pause. Try again in a minute.`,
      zh: `${name} 要求稍等一下。请过一分钟再试。`,
    })
  }
  if (status >= 500) {
    return new McpProblem('server', {
      en: `${name} is having trouble on its side (${status}). Try again in a little while.`,
      zh: `${name} 那边出了问题（${status}）。请过一会儿再试。`,
    })
  }
  return new McpProblem('not-mcp', {
    en: `That address did not answer like an MCP server. Check the address for ${name} under ${WHERE}.`,
    zh: `这个地址的回应不像 MCP 服务器。请在${WHERE_ZH}里检查 ${name} 的地址。`,
  })
}

function startProblem(error: unknown, cfg: McpServerConfig, stderr: string): McpProblem {
  const { name, command } = cfg
  const code = causeCode(error)
  if (code === 'ENOENT') {
    return new McpProblem('start', {
      en: `Could not find “${command}” on this Mac. Check the command for ${name} under ${WHERE}.`,
      zh: `在这台 Mac 上找不到「${command}」。请在${WHERE_ZH}里检查 ${name} 的命令。`,
    })
  }
  if (code === 'EACCES') {
    return new McpProblem('start', {
      en: `This Mac would not run “${command}”. Check the command for ${name} under ${WHERE}.`,
      zh: `这台 Mac 不肯运行「${command}」。请在${WHERE_ZH}里检查 ${name} 的命令。`,
    })
  }
  const { protocolCode } = factsOf(error)
  if (protocolCode === METHOD_NOT_FOUND) {
    return new McpProblem('not-mcp', {
      en: `“${command}” did not answer like an MCP server. Check the command for ${name} under ${WHERE}.`,
      zh: `「${command}」的回应不像 MCP 服务器。请在${WHERE_ZH}里检查 ${name} 的命令。`,
    })
  }
  if (protocolCode === CONNECTION_CLOSED && !stderr) {
    return new McpProblem('start', {
      en: `${name} stopped before it was ready. Check its command under ${WHERE}.`,
      zh: `${name} 还没准备好就停了。请在${WHERE_ZH}里检查它的命令。`,
    })
  }
  const said = quoted(cfg, stderr || errMsg(error), LONGEST_START_QUOTE)
  return new McpProblem(
    'start',
    {
      en: `${name} stopped before it was ready.`,
      zh: `${name} 还没准备好就停了。`,
    },
    { said },
  )
}

function addressProblem(error: unknown, cfg: McpServerConfig): McpProblem {
  const { name } = cfg
  const code = causeCode(error)
  const words = errMsg(error)
  if (NO_SUCH_NAME.includes(code)) {
    return new McpProblem('unreachable', {
      en: `Could not find ${name}'s address. Check it under ${WHERE}, and that this Mac is online.`,
      zh: `找不到 ${name} 的地址。请在${WHERE_ZH}里检查地址，并确认这台 Mac 已联网。`,
    })
  }
  if (CERTIFICATE.test(code)) {
    return new McpProblem('unreachable', {
      en: `Could not make a secure connection to ${name}. On a company network this is usually the network's own certificate.`,
      zh: `没能与 ${name} 建立安全连接。在公司网络里，原因通常是网络自己的证书。`,
    })
  }
  if (NO_CONNECTION.includes(code) || NETWORK_WORDS.test(words)) {
    return new McpProblem('unreachable', {
      en: `Could not reach ${name}. Check the address and your connection.`,
      zh: `连不上 ${name}。请检查地址和网络。`,
    })
  }
  const said = quoted(cfg, words)
  if (factsOf(error).isOAuth) {
    return new McpProblem(
      'sign-in',
      {
        en: `Sign-in to ${name} did not go through.`,
        zh: `${name} 的登录没有成功。`,
      },
      { said },
    )
  }
  return new McpProblem(
    'other',
    {
      en: `${name} is not working right now.`,
      zh: `${name} 现在用不了。`,
    },
    { said },
  )
}

export function causeCode(error: unknown): string {
  const { cause, code } = (error ?? {}) as { cause?: { code?: unknown }; code?: unknown }
  const found = cause?.code ?? code
  return typeof found === 'string' ? found : ''
}

/** Names only the server and the kind of failure: what a server says may repeat the user's secrets. */
export function logFailure(
  cfg: McpServerConfig,
  where: 'connect' | 'sign-in' | 'call',
  error: unknown,
  problem: McpProblem,
): void {
  const status = statusOf(error)
  console.warn(`[mcp] ${cfg.id} ${where}: ${problem.kind}${status === undefined ? '' : ` (HTTP ${status})`}`)
}
