// Signs the user in to a tool server, in their browser. The browser comes back to a small web server of Ombrel, which
// runs only until then.

import type { IncomingMessage, ServerResponse } from 'node:http'
import type { McpTestResult } from '../../shared/contract/mcp.ts'
import { type Texts, textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { resultPage } from '../account/connect-page.ts'
import { openExternalSafe } from '../foundation/network/links.ts'
import { listenOnLoopback, requestTarget } from '../foundation/network/loopback.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { hasOwnToken, logFailure, McpProblem, problemOf, SignInEnded } from './connection-problem.ts'
import { floodLimit } from './flood-limit.ts'
import {
  type LiveConnection,
  openServer,
  type SignInSession,
  URL_CONNECT_TIMEOUT_MS,
  within,
} from './open-server.ts'
import { loadLibrary } from './protocol-library.ts'
import {
  changeWatcher,
  closeQuietly,
  disconnect,
  failedTest,
  forgetConnecting,
  forgetFailure,
  keepConnection,
  recordFailure,
  testResult,
  usableServer,
} from './server-connections.ts'
import { serverFetch } from './server-fetch.ts'
import { entryOf, type McpServerConfig } from './server-list.ts'
import { CALLBACK_PATH, CALLBACK_PORTS, storedProvider } from './sign-in-provider.ts'
import { clearAuth, hasTokens, putRecord, recordRestorer } from './sign-in-records.ts'

/**
 * Five minutes, counted from the moment the local web server listens. After that the sign-in ends
 * as `timed-out`.
 */
const SIGN_IN_WAIT_MS = 5 * 60_000

/**
 * At most one sign-in waits for the user at a time. `beginSignIn` sets this, and closing that same
 * session clears it.
 */
let active: SignInSession | undefined

/** Returns once the user has signed in or has given up. */
export async function signInServer(id: string): Promise<McpTestResult> {
  let cfg: McpServerConfig
  try {
    cfg = usableServer(id)
  } catch (error) {
    return failedTest(error)
  }
  const { name, url } = cfg
  if (!url) {
    return refused({
      en: `${name} runs on this Mac; there is nothing to sign in to.`,
      zh: `${name} 在这台 Mac 上运行，不需要登录。`,
    })
  }
  if (hasOwnToken(cfg)) {
    return refused({
      en: `${name} has a token saved. Remove the token first if you would rather sign in.`,
      zh: `${name} 已经保存了令牌。如果想改用登录，请先删除令牌。`,
    })
  }
  return signInAt({ ...cfg, url })
}

/**
 * Takes what it needs for a way back before anything changes: the earlier failure, the saved
 * record and a watcher for edits of the server. Then the connection and the user's answer run side
 * by side, and the outcome decides what is kept, put back or recorded.
 */
async function signInAt(cfg: McpServerConfig & { url: string }): Promise<McpTestResult> {
  const { id, name, url } = cfg
  const restoreFailure = forgetFailure(id)
  void disconnect(id)
  const isCurrent = changeWatcher(cfg)
  // A sign-in that the user gives up changes nothing: it neither leaves tokens behind nor takes earlier ones away.
  const restoreRecord = recordRestorer(id)
  let signIn: SignInSession
  try {
    signIn = await beginSignIn(id, url, name)
  } catch {
    restoreFailure()
    return refused({
      en: 'Could not get ready for the sign-in on this Mac. Try again.',
      zh: '没能在这台 Mac 上准备好登录。请再试一次。',
    })
  }
  // Kept in a variable of its own because it goes on after the race below is lost. The code from
  // the browser can't win that race: it only passes on to `connecting`, so that side ends early
  // just when the wait is cancelled, refused or timed out.
  const connecting = signedInConnection(cfg, signIn)
  try {
    // A user who gives up doesn't wait for the server any longer.
    const connection = await Promise.race([connecting, signIn.code().then(() => connecting)])
    if (signIn.provider.isCancelled) throw new SignInEnded('cancelled')
    if (!isCurrent()) {
      closeQuietly(connection)
      return refused({
        en: `${name} was changed during the sign-in. Try again.`,
        zh: `${name} 在登录时被改动了。请再试一次。`,
      })
    }
    // Another call may have connected while the user was in the browser. That connection has to be
    // gone before the new one is kept.
    await disconnect(id)
    keepConnection(id, connection)
    return testResult(connection)
  } catch (error) {
    // The server may still answer after the user has given up. Such a late connection is closed,
    // and a late failure is swallowed so that it doesn't surface as an unhandled rejection.
    connecting.then(closeQuietly, () => {})
    const problem = problemOf(signIn.provider.isCancelled ? new SignInEnded('cancelled') : error, cfg)
    logFailure(cfg, 'sign-in', error, problem)
    if (problem.kind === 'cancelled') {
      // If the server was changed or removed meanwhile, the old record no longer belongs to it and
      // stays away.
      if (signIn.provider.opened && isCurrent()) restoreRecord()
      restoreFailure()
    } else if (isCurrent()) {
      recordFailure(cfg, problem)
    }
    return failedTest(problem)
  } finally {
    signIn.close()
  }
}

async function signedInConnection(
  cfg: McpServerConfig & { url: string },
  signIn: SignInSession,
): Promise<LiveConnection> {
  const connection = await openServer(cfg, signIn)
  // True for a server that connected although no page was opened and no tokens are saved. With
  // saved tokens, the connection already counts as signed in.
  const letInWithout = !signIn.provider.isCancelled && !signIn.provider.opened && !hasTokens(cfg.id, cfg.url)
  return letInWithout ? signInAfterConnect(cfg, signIn, connection) : connection
}

/** Some servers let everybody in and show more to those who have signed in. */
async function signInAfterConnect(
  cfg: McpServerConfig & { url: string },
  signIn: SignInSession,
  connection: LiveConnection,
): Promise<LiveConnection> {
  const { auth } = await loadLibrary()
  const fetchFn = serverFetch(
    cfg,
    floodLimit(() => {}),
    signIn.provider,
  )
  // Runs twice at most: without a code to start the sign-in, then with the code to exchange it.
  // The time limit applies to each run, so the minutes that the user spends in the browser,
  // awaited between them, don't count.
  const step = (authorizationCode?: string) =>
    within(
      URL_CONNECT_TIMEOUT_MS,
      auth(signIn.provider, { serverUrl: cfg.url, authorizationCode, fetchFn }),
      {
        en: `${cfg.name} took too long to answer the sign-in. Try Sign in again.`,
        zh: `${cfg.name} 太久没有回应登录。请再点「登录」。`,
      },
    )
  try {
    const first = await step()
    if (first === 'REDIRECT' && (await step(await signIn.code())) !== 'AUTHORIZED') throw new Error('refused')
  } catch (error) {
    const isClear = error instanceof McpProblem || error instanceof SignInEnded
    // These errors already say what went wrong, so they pass unchanged. Others, including the bare
    // `refused` above, become the advice to paste a token.
    if (isClear || /dynamic client registration/i.test(errMsg(error))) throw error
    throw new McpProblem('sign-in', {
      en: `${cfg.name} does not offer a sign-in Ombrel can use. If it gave you a token or an API key, paste it into the token field under Settings → MCP servers.`,
      zh: `${cfg.name} 没有 Ombrel 能用的登录方式。如果它给了你令牌或 API 密钥，请粘贴到「设置 → MCP 服务器」的令牌一栏。`,
    })
  } finally {
    // This connection was made without tokens. After a successful sign-in a new one replaces it,
    // and after a failure nobody would hold it.
    closeQuietly(connection)
  }
  signIn.provider.redirected = false
  return openServer(cfg, signIn)
}

type Page = [title: string, line: string]

/** What the browser shows at the end. */
const PAGES: Texts<
  Record<'nothing' | 'otherLink' | 'cancelled', Page> & { connected: (name: string) => Page }
> = {
  en: {
    nothing: ['Nothing here', 'You can close this tab.'],
    otherLink: ['That link is not for this sign-in', 'Go back to Ombrel and choose Sign in again.'],
    connected: (name) => [`${name} is connected`, 'You can close this tab and go back to Ombrel.'],
    cancelled: [
      'Sign-in was not finished',
      'Nothing was connected. You can close this tab and try again from Ombrel.',
    ],
  },
  zh: {
    nothing: ['这里什么都没有', '可以关掉这个标签页。'],
    otherLink: ['这个链接不属于这次登录', '回到 Ombrel，重新点「登录」。'],
    connected: (name) => [`${name} 已连接`, '可以关掉这个标签页，回到 Ombrel 了。'],
    cancelled: ['登录没有完成', '什么都没有连接。可以关掉这个标签页，在 Ombrel 里重试。'],
  },
}

async function beginSignIn(id: string, url: string, serverName: string): Promise<SignInSession> {
  cancelSignIn()
  // Settles once, and the first event wins: a code, a refusal, the time limit, an error of the
  // listener or the closing of the session.
  const outcome = Promise.withResolvers<string>()
  // Nobody may be waiting for the code yet, or ever.
  outcome.promise.catch(() => {})
  // `answer` uses `provider`, which exists only after the port is known, since the port is part of
  // the callback address. Don't await anything between the two, or an early request could come
  // before `provider` is set.
  const listener = await listenOnLoopback(answer, (error) => outcome.reject(error), { ports: CALLBACK_PORTS })
  const callback = `http://127.0.0.1:${listener.port}${CALLBACK_PATH}`
  const provider = storedProvider(id, url, callback, openExternalSafe)
  const timer = setTimeout(() => outcome.reject(new SignInEnded('timed-out')), SIGN_IN_WAIT_MS)

  function answer(request: IncomingMessage, response: ServerResponse): void {
    const [status, page] = answerTo(request)
    response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
    response.end(page)
  }

  // The order matters: path and method first, then `state`, and only then the code. Requests that
  // fail the first two checks get a page but leave the sign-in waiting, so a browser's request for
  // an icon can't end it.
  function answerTo(request: IncomingMessage): [status: number, page: string] {
    const texts = PAGES[resolveUiLanguage()]
    const target = requestTarget(request)
    if (request.method !== 'GET' || target?.pathname !== CALLBACK_PATH) {
      return [404, resultPage(...texts.nothing)]
    }
    if (target.searchParams.get('state') !== provider.state()) {
      return [400, resultPage(...texts.otherLink)]
    }
    const code = target.searchParams.get('code')
    if (code) {
      outcome.resolve(code)
      return [200, resultPage(...texts.connected(serverName), true)]
    }
    // The right `state` without a code means that the server sent the user back without
    // permission, so this counts as giving up.
    outcome.reject(new SignInEnded('cancelled'))
    return [200, resultPage(...texts.cancelled)]
  }

  const session: SignInSession = {
    provider,
    code: () => outcome.promise,
    close() {
      clearTimeout(timer)
      provider.ended = true
      // Has no effect if a code has already arrived, so `close` can also run after a success, and
      // more than once.
      outcome.reject(new SignInEnded('cancelled'))
      listener.close()
      // An older session is closed again when its `signInAt` ends, by which time a newer one may
      // be active and must stay.
      if (active === session) active = undefined
    },
  }
  // Another sign-in may have begun while this one was starting its server.
  cancelSignIn()
  active = session
  return session
}

/** Ends the sign-in that waits for the user, if there is one. */
export function cancelSignIn(): void {
  if (!active) return
  // Tells `signInAt` to report a cancelled sign-in, whatever error the interrupted work ends with.
  // A plain `close` doesn't set it.
  active.provider.isCancelled = true
  active.close()
}

export async function signOutServer(id: string): Promise<void> {
  forgetFailure(id)
  forgetConnecting(id)
  const url = entryOf(id)?.cfg.url
  // Has to be read before `clearAuth`, which takes away the tokens that it looks for.
  const wasSignedIn = url && hasTokens(id, url)
  clearAuth(id)
  // The settings then offer to sign in again.
  if (wasSignedIn) putRecord(id, { url, lapsed: true })
  await disconnect(id)
}

const refused = (why: Texts): McpTestResult => ({ ok: false, error: textIn(resolveUiLanguage(), why) })
