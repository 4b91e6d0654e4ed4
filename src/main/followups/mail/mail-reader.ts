// Has a coding agent read the user's mail. The agent has no tools here, so it can't do what a mail tells it to.

import { detectAgents } from '../../agents/find-agents.ts'
import { AgentFailure } from '../../agents/output/agent-failure.ts'
import { runAgent } from '../../agents/run-agent.ts'

/** The only agent that can be started without any tools. */
const READER = 'claude'
const TIMEOUT_MS = 150_000

export async function hasMailReader(): Promise<boolean> {
  return (await detectAgents()).some(({ id, path }) => id === READER && path)
}

/** Returns the answer of the reader. When it fails, throws an error without any words of the mails, which may be logged. */
export async function askMailReader(task: string): Promise<string> {
  try {
    const run = await runAgent(READER, task, { asReader: true, timeoutMs: TIMEOUT_MS })
    return await run.done
  } catch (error) {
    throw new Error(
      `the reader failed (${error instanceof AgentFailure ? error.reason.kind : 'not started'})`,
    )
  }
}
