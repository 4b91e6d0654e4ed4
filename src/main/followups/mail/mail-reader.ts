// Has a coding agent read the user's mail. The agent has no tools here, so it can't do what a mail tells it to.

import { modelFailure } from '../../../shared/model-failure.ts'
import { errMsg } from '../../../shared/text.ts'
import { detectAgents } from '../../agents/find-agents.ts'
import { runAgent } from '../../agents/run-agent.ts'
import { objectIn } from '../../gateway/reply-json.ts'

/** The only agent that can be started without any tools. */
const READER = 'claude'
const TIMEOUT_MS = 150_000

export async function hasMailReader(): Promise<boolean> {
  return (await detectAgents()).some(({ id, path }) => id === READER && path)
}

/**
 * Returns the object with which the reader answers, which has a list of loops. Throws an error whose message may be logged: it never contains the
 * answer, which can quote mails.
 */
export async function askMailReader(task: string): Promise<Record<string, unknown>> {
  let answer: string
  try {
    const run = await runAgent(READER, task, () => {}, { asReader: true, timeoutMs: TIMEOUT_MS })
    answer = await run.done
  } catch (error) {
    const said = errMsg(error)
    const why = said === 'agent-needs-login' ? 'nobody is signed in' : modelFailure(said)
    throw new Error(`the reader failed (${why})`)
  }
  const reply = objectIn(answer)
  if (!Array.isArray(reply?.loops)) {
    throw new Error(`the reader answered without a list of loops (${answer.length} characters)`)
  }
  return reply
}
