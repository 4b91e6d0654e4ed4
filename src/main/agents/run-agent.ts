import { mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { type AgentId, agentDisplayName } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { errMsg } from '../../shared/text.ts'
import { pathBeside } from '../foundation/system/search-path.ts'
import { argvFor, isAntigravity } from './command-line.ts'
import { fenced, SANDBOX_EXEC } from './fence.ts'
import { detectAgents } from './find-agents.ts'
import { startGroup } from './process-group.ts'
import { readerArgs, readerFolder } from './reader.ts'
import { endingOf, LOGIN_WALL, type StopReason } from './run-ending.ts'
import { agentLogFolder, antigravitySignedOut, writeRunLog } from './run-log.ts'
import { eventOutput, textOutput } from './run-output.ts'

interface AgentRunOptions {
  /** Without one, the agent works in the home folder. */
  workspace?: WorkspaceAccess
  logPath?: string
  onStep?: (tool: string, detail: string) => void
  /** Claude Code's limit is used up, until this time when it says so. */
  onQuota?: (resetsAt: number | null) => void
  timeoutMs?: number
  noFence?: boolean
  /** Gives the agent nothing but the task: no tools, no workspace, no log. */
  bare?: boolean
}

interface AgentRunHandle {
  /** The answer, possibly empty. Fails with a sentence for the user or with one of the codes of `run-ending.ts`. */
  done: Promise<string>
  cancel(): void
}

const TIMEOUT_MS = 5 * 60_000
const ERRORS_CHARS = 4000
/** An agent that wants a sign-in asks for it at once and then waits for an answer that never comes. */
const LOGIN_WALL_MS = 20_000
const LOGIN_WALL_CHARS = 2048

/** Starts an agent on a task. `onChunk` gets the answer as it comes, or all of it at the end. */
export async function runAgent(
  id: AgentId,
  task: string,
  onChunk: (text: string) => void,
  options: AgentRunOptions = {},
): Promise<AgentRunHandle> {
  const executable = (await detectAgents()).find((agent) => agent.id === id)?.path
  if (!executable) {
    throw new Error(`${agentDisplayName(id)} not found — install it or pick another agent in Settings.`)
  }
  const start = options.bare
    ? readerStart(id, executable, task)
    : workspaceStart(id, executable, task, options)
  for (const folder of start.ownFolders) await mkdir(folder, { recursive: true }).catch(() => {})

  const startedAt = Date.now()
  const budgetMs = options.timeoutMs ?? TIMEOUT_MS
  const isAgy = id === 'gemini' && isAntigravity(executable)
  const answersAtOnce = id === 'claude' || isAgy
  const output =
    id === 'claude'
      ? eventOutput(options)
      : textOutput(answersAtOnce ? () => {} : onChunk, () => group.stop())
  let errors = ''
  let stopReason: StopReason | undefined

  const group = startGroup(start.program, start.args, {
    folder: start.folder,
    env: { ...process.env, PATH: pathBeside(executable) },
    input: start.input,
    onOutput: output.take,
    onErrors(chunk) {
      errors = (errors + chunk).slice(-ERRORS_CHARS)
      const isEarly = Date.now() - startedAt < LOGIN_WALL_MS && errors.length < LOGIN_WALL_CHARS
      if (isEarly && !stopReason && !output.hasBegun() && LOGIN_WALL.test(errors)) stop('login')
    },
  })
  const budget = setTimeout(() => stop('timeout'), budgetMs)

  function stop(reason: StopReason): void {
    clearTimeout(budget)
    stopReason = reason
    group.stop()
  }

  const answer = async () => {
    const exitCode = await group.ended
      .catch((error) => {
        const name = agentDisplayName(id)
        throw new Error(`Couldn't start ${name} (${errMsg(error)}) — check the install.`, { cause: error })
      })
      .finally(() => clearTimeout(budget))
    output.finish()
    const { logPath } = start
    const isSignedOut = isAgy && logPath !== undefined && (await antigravitySignedOut(logPath))
    const isFenced = start.program === SANDBOX_EXEC
    const run = { id, stopReason, budgetMs, exitCode, output, errors, isAgy, isFenced, isSignedOut }
    const ending = endingOf(run)
    if (logPath) await writeRunLog(logPath, { ...start, run, ending, task, executable, startedAt })
    if ('failure' in ending) throw new Error(ending.failure)
    if (answersAtOnce && !stopReason && ending.answer) onChunk(ending.answer)
    return ending.answer
  }

  return { done: answer(), cancel: () => stop('cancel') }
}

interface Start {
  program: string
  args: string[]
  /** The agent's arguments, without those of a fence around it. */
  ownArgs: string[]
  folder: string
  workspace?: WorkspaceAccess
  logPath?: string
  input?: string
  /** Folders of Ombrel's that the run needs. */
  ownFolders: string[]
}

function readerStart(id: AgentId, program: string, task: string): Start {
  const args = readerArgs(id)
  const folder = readerFolder()
  return { program, args, ownArgs: args, folder, input: task, ownFolders: [folder] }
}

function workspaceStart(id: AgentId, executable: string, task: string, options: AgentRunOptions): Start {
  const { workspace, logPath, noFence } = options
  const ownArgs = argvFor(id, executable, task, workspace, logPath)
  return {
    ...fenced(id, workspace, executable, ownArgs, noFence),
    ownArgs,
    folder: workspace?.path ?? homedir(),
    workspace,
    logPath,
    ownFolders: logPath ? [agentLogFolder()] : [],
  }
}
