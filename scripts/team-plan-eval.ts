// `npm run team-plan` measures how well a model plans the work of coding agents. It sends each message of a table through the
// same steps as the application and compares the plans with the right ones. `npm run team-plan -- 3 12` runs only these two.
// The model is the gateway's, with the account of the running local service, or the one that OMBREL_MODEL_URL names.

import { GATEWAY_URL } from '../src/main/foundation/network/addresses.ts'
import { readModelReply } from '../src/main/gateway/model-reply.ts'
import { objectIn } from '../src/main/gateway/reply-json.ts'
import { readEndpointFile } from '../src/main/service/endpoint-file.ts'
import type { TeamPlan } from '../src/main/turns/routing/plan/plan-shape.ts'
import { plannerMessages } from '../src/main/turns/routing/plan/planner-prompt.ts'
import { parsePlan } from '../src/main/turns/routing/plan/read-plan.ts'
import { readMessage } from '../src/main/turns/routing/route-message.ts'
import { type AgentId, agentDisplayName } from '../src/shared/agent-profiles.ts'
import { ASSISTANT_DEFAULTS } from '../src/shared/defaults.ts'
import { errMsg } from '../src/shared/text.ts'
import { trimmed } from '../src/shared/untrusted.ts'
import { askModelServer } from '../stand-ins/gateway/model-server.ts'
import { CASES, type PlanCase } from './team-plan-cases.ts'

/** This many questions are sent at once. */
const WORKERS = 4

type Ask = (messages: ReturnType<typeof plannerMessages>) => Promise<unknown>

/**
 * A result without `ms` never reached the model, and the report leaves it out of the total and the
 * latencies.
 */
interface Result {
  /** "SKIP" means that the application would not ask the model about this message. */
  verdict: 'ok' | 'SKIP' | 'MISS' | 'INVALID' | 'WRONG-WORK'
  line: string
  ms?: number
}

/**
 * Chooses between the two routes once, before any case runs. A missing service or sign-in
 * therefore ends the script at the start, and the JWT fetched here serves all questions of the
 * run.
 */
async function connect(): Promise<Ask> {
  // Both routes send this same body. Temperature 0 keeps the answers as steady as the model
  // allows, so that two runs can be compared.
  const request = (messages: unknown) => ({
    model: 'deepseek-flash',
    thinking: { type: 'disabled' },
    stream: false,
    temperature: 0,
    response_format: { type: 'json_object' },
    messages,
  })
  const { OMBREL_MODEL_URL: modelServer } = process.env
  if (modelServer) {
    return async (messages) => {
      const { status = 200, body } = await askModelServer(modelServer, request(messages))
      return readCompletion(status, String(body))
    }
  }
  const { url, token } = await readEndpointFile().catch((cause) => {
    throw new Error(
      'No local service is running. Start Ombrel, or name a model server in OMBREL_MODEL_URL.',
      { cause },
    )
  })
  const reply = await fetch(new URL('/v1/auth/jwt', url), { headers: { Authorization: `Bearer ${token}` } })
  const jwt = trimmed(((await reply.json()) as { jwt?: unknown }).jwt)
  if (!jwt) throw new Error('no JWT — is the daemon signed in?')
  return async (messages) => {
    const answer = await fetch(`${GATEWAY_URL}/v1/deepseek/chat/completions`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${jwt}` },
      body: JSON.stringify(request(messages)),
    })
    return readCompletion(answer.status, await answer.text())
  }
}

/**
 * An error status throws, which ends the whole run without a report instead of counting as a bad
 * plan. A reply without text is read as an empty string.
 */
function readCompletion(status: number, body: string): unknown {
  if (status >= 400) throw new Error(`HTTP ${status}: ${body.slice(0, 200)}`)
  return objectIn(readModelReply(JSON.parse(body))?.said ?? '')
}

/** A plan in the short form of the table. */
function inShort({ mode, steps }: TeamPlan): string {
  // Throws if a step waits for an id that the plan doesn't have.
  const agentOf = (id: string) => steps.find((step) => step.id === id)!.agent
  // Step a for Claude and step b for Codex after a, in mode chain, become
  // "chain:claude,codex<claude".
  const short = steps.map(
    ({ agent, after }) => agent + (after.length ? `<${after.map(agentOf).join('+')}` : ''),
  )
  return inOrder(`${mode}:${short.join(',')}`)
}

/** Agents that work at the same time have no order. */
function inOrder(plan: string): string {
  // "split:codex,claude" becomes "split:claude,codex". Other modes keep their order, because there
  // it says who goes first.
  const [mode, steps = ''] = plan.split(':')
  if (mode !== 'together' && mode !== 'split') return plan
  return `${mode}:${steps.split(',').filter(Boolean).sort().join(',')}`
}

/**
 * "chain:claude,gemini<claude" gives claude, gemini and claude again. "none:" gives one empty
 * name, which matches no agent, so any step counts as unwanted.
 */
const agentsIn = (plan: string) => plan.split(':')[1]!.split(/[,<+]/)

function recentLine(agent: AgentId): string {
  const task = agent === 'codex' ? '写一个登录页的实现方案' : '分析 INTC 最新财报'
  return `${agentDisplayName(agent)} finished “${task}” 3 min ago`
}

/**
 * Takes one case through the gate, the prompt, the model and the plan reader, and then judges the
 * plan. Only the wait for the model is timed as latency.
 */
async function run([text, accepted, ran]: PlanCase, ask: Ask): Promise<Result> {
  const { tags, needsPlanner } = readMessage({
    text,
    typed: text,
    hasImages: false,
    files: [],
    chosen: {},
    settings: ASSISTANT_DEFAULTS,
    taskTitles: [],
  })
  // No request is sent here, so the result has no time.
  if (!needsPlanner) return { verdict: 'SKIP', line: `(gate says no planner) ${text}` }
  const begun = performance.now()
  const recentRun = ran ? recentLine(ran) : ''
  const answer = await ask(plannerMessages({ text, atAgents: tags, recentRun, recent: '' }))
  const ms = Math.round(performance.now() - begun)
  const read = parsePlan(answer, {
    text,
    atAgents: tags,
    hasRecentRun: ran !== undefined,
    recentRunAgent: ran,
  })
  if (!read.ok) {
    // The application gives nobody work then, which is right here.
    if (read.unsafe && accepted.includes('none:')) {
      return { verdict: 'ok', ms, line: `${ms}ms ${text}\n     refused (${read.why}) → nobody` }
    }
    return { verdict: 'INVALID', ms, line: `(${read.why}) ${text}\n     raw: ${JSON.stringify(answer)}` }
  }
  const { plan } = read
  const got = inShort(plan)
  const isRight = accepted.map(inOrder).includes(got)
  // Agents of any accepted plan may work. For a wanted "split:claude,codex", a chain of these two
  // is a MISS, while a step for Gemini is WRONG-WORK.
  const mayWork = accepted.flatMap(agentsIn)
  const isUnwanted = plan.steps.some(({ agent }) => !mayWork.includes(agent))
  const steps = plan.steps.map(({ id, agent, task, after }) => {
    const waits = after.length > 0 ? `<${after.join(',')}` : ''
    return `${id}:${agent}${waits}「${task}」`
  })
  const wanted = isRight ? '' : `  want ${accepted.join(' | ')}`
  const lines = [
    `${ms}ms ${text}`,
    `     got ${got}${wanted}`,
    ...(steps.length ? [`     ${steps.join(' ')}`] : []),
  ]
  return { verdict: isRight ? 'ok' : isUnwanted ? 'WRONG-WORK' : 'MISS', ms, line: lines.join('\n') }
}

function report(results: readonly { number: number; result: Result }[]): string {
  const lineOf = ({ number, result }: (typeof results)[number]) =>
    `#${number} ${result.verdict.padEnd(4)} ${result.line}`
  const count = (verdict: Result['verdict']) =>
    results.filter(({ result }) => result.verdict === verdict).length
  const failed = results.filter(({ result }) => !['ok', 'SKIP'].includes(result.verdict))
  // Skipped cases have no time and drop out here, so `total` below counts the cases that were put
  // to the model, invalid answers included.
  const times = results.flatMap(({ result }) => result.ms ?? []).sort((one, other) => one - other)
  // With four times, p50 takes index 2 and p90 index 3. Without any, the index is -1 and the
  // result 0.
  const at = (share: number) => times[Math.min(Math.floor(share * times.length), times.length - 1)] ?? 0
  const total = times.length
  // The lower limit of 1 avoids 0/0 when each chosen case was skipped.
  const percent = ((100 * count('ok')) / Math.max(total, 1)).toFixed(1)
  return [
    ...results.map(lineOf),
    ...(failed.length > 0 ? ['', '── not right ──', ...failed.map(lineOf)] : []),
    '',
    `${count('ok')}/${total} right (${percent}%), ${count('INVALID')} invalid (→ regex fallback), ${count('WRONG-WORK')} with work for the wrong teammate; latency p50 ${at(0.5)} ms, p90 ${at(0.9)} ms`,
  ].join('\n')
}

async function measure(wanted: readonly number[]): Promise<void> {
  const ask = await connect()
  const queue = [...CASES.entries()]
    .map(([at, planCase]) => ({ number: at + 1, planCase }))
    .filter(({ number }) => wanted.length === 0 || wanted.includes(number))
  const results: { number: number; result: Result }[] = []
  // The workers share one queue. Taking a case happens without a pause between test and removal,
  // so no two get the same one. They finish in any order, which is why the results are sorted
  // before the report.
  const work = async () => {
    for (let next = queue.shift(); next; next = queue.shift()) {
      results.push({ number: next.number, result: await run(next.planCase, ask) })
    }
  }
  await Promise.all(Array.from({ length: WORKERS }, work))
  console.log(report(results.sort((one, other) => one.number - other.number)))
}

// Arguments that aren't positive numbers are dropped. If none is left, the list is empty and all
// cases run.
measure(
  process.argv
    .slice(2)
    .map(Number)
    .filter((number) => number > 0),
).catch((error) => {
  console.error(errMsg(error))
  process.exit(1)
})
