// The tool servers that the user has added, and what the settings can do with them. No secret is kept here.

import { create } from 'zustand'
import type { McpServerInfo, McpServerInput, McpTestResult } from '../../../src/shared/contract/mcp.ts'
import { friendlyError } from '../../app/error-text.ts'
import { createKnownList } from '../../app/known-list.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

const TEXTS = {
  en: {
    notSignedOut: "Couldn't sign out of that server — try again.",
    notChanged: "Couldn't change that server — try again.",
    notRemoved: "Couldn't remove that server — try again.",
    notTested: "Couldn't test that server — try again.",
    notSignedIn: "Couldn't start the sign-in — try again.",
    notSaved: "Couldn't save the server — check the details and try again.",
  },
  zh: {
    notSignedOut: '没能退出这个服务器的登录——请再试一次。',
    notChanged: '没能更改这个服务器——请再试一次。',
    notRemoved: '没能移除这个服务器——请再试一次。',
    notTested: '没能测试这个服务器——请再试一次。',
    notSignedIn: '没能开始登录——请再试一次。',
    notSaved: '没能保存这个服务器——请检查填写的内容后再试。',
  },
}

const servers = createKnownList<McpServerInfo>({
  list: ombrel.mcp.list,
  onChanged: ombrel.account.onConnectionsChanged,
})
export const useServers = servers.use
export const followServers = servers.follow
export const loadServers = servers.load

type Task = 'save' | 'test' | 'signIn'

/** The id under which a new server is saved. */
const NEW = ''

interface Activity {
  /** What runs now for each server, by its id. A server that hangs keeps no other one waiting. */
  running: Record<string, Task | undefined>
  /** The result of the last test or sign-in of each server, by its id. */
  results: Record<string, McpTestResult | undefined>
}

export const useActivity = create<Activity>(() => ({ running: {}, results: {} }))

/** Returns what runs now for a server, or for a new one. */
export const useTask = (id = NEW) => useActivity(({ running }) => running[id])

const showTask = (id: string, task?: Task) =>
  useActivity.setState(({ running }) => ({ running: { ...running, [id]: task } }))

const showResult = (id: string, result?: McpTestResult) =>
  useActivity.setState(({ results }) => ({ results: { ...results, [id]: result } }))

async function run<Answer>(task: Task, id: string, request: () => Promise<Answer>) {
  showTask(id, task)
  try {
    return await request()
  } finally {
    showTask(id)
    void loadServers()
  }
}

export async function testServer(id: string): Promise<void> {
  const fail = (error: unknown) => failed(error, 'notTested')
  const isOn = () => useServers.getState().items?.find((server) => server.id === id)?.enabled !== false
  const wasOn = isOn()
  const result = await run('test', id, () => ombrel.mcp.test(id).catch(fail))
  // When the user switches the server off, its test only breaks off.
  if (isOn() === wasOn) showResult(id, result)
}

/** Opens the browser, and ends once the user has signed in there or has given up. */
export async function signInToServer(id: string): Promise<void> {
  const fail = (error: unknown) => failed(error, 'notSignedIn')
  showResult(id)
  showResult(id, await run('signIn', id, () => ombrel.mcp.signIn(id).catch(fail)))
}

const failed = (error: unknown, fallback: keyof typeof TEXTS.en): { ok: false; error: string } => ({
  ok: false,
  error: friendlyError(error, TEXTS[languageNow()][fallback]),
})

/** Adds a server, or changes the one with this id. Returns what is wrong, or null when the server is saved. */
export async function saveServer(input: McpServerInput, id?: string): Promise<string | null> {
  const request = () => (id ? ombrel.mcp.update(id, input) : ombrel.mcp.add(input))
  const answer = await run('save', id ?? NEW, () => request().catch((error) => failed(error, 'notSaved')))
  if (!answer.ok) return answer.error || TEXTS[languageNow()].notSaved
  showResult(answer.server.id)
  if (answer.server.enabled) void testServer(answer.server.id)
  return null
}

export function signOutOfServer(server: McpServerInfo): Promise<boolean> {
  return change(
    server,
    { ...server, auth: 'needs-sign-in', connected: false },
    ombrel.mcp.signOut(server.id),
    'notSignedOut',
  )
}

export function setServerEnabled(server: McpServerInfo, enabled: boolean): Promise<boolean> {
  return change(server, { ...server, enabled }, ombrel.mcp.setEnabled(server.id, enabled), 'notChanged')
}

export function removeServer(server: McpServerInfo): Promise<boolean> {
  return change(server, null, ombrel.mcp.remove(server.id), 'notRemoved')
}

/** Returns whether the core has accepted the change. The last result then no longer says how the server is. */
async function change(
  server: McpServerInfo,
  changed: McpServerInfo | null,
  request: Promise<unknown>,
  refused: keyof typeof TEXTS.en,
): Promise<boolean> {
  const isDone = await servers.change(server, changed, request, TEXTS[languageNow()][refused])
  if (isDone) showResult(server.id)
  return isDone
}
