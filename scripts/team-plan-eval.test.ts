/*
 * Runs the measuring script as a separate process against a small HTTP server that plays the
 * model, then checks the printed report. The server picks its canned plan by the message it finds
 * in the prompt, so the order in which questions arrive doesn't matter. The four plans lead to a
 * right plan, an unreadable one, a wrong one and a refused one.
 */
import { execFile } from 'node:child_process'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { listen } from '../src/testing/listen.ts'
import { CASES } from './team-plan-cases.ts'

const numberOf = (text: string) => CASES.findIndex(([message]) => message === text) + 1

test('compares the plans of any model with the right ones', async () => {
  const step = (id: string, agent: string, after: string[] = []) => ({ id, agent, task: 'go', after })
  // The keys must match messages in CASES exactly; for an unknown one, numberOf gives 0, which the
  // script drops. The first plan lists Codex before Claude and is still right, because a split has
  // no order.
  const plans: Record<string, unknown> = {
    'claude 做前端，codex 做后端': {
      mode: 'split',
      steps: [step('a', 'codex'), { ...step('b', 'claude'), task: 'on' }],
    },
    'Codex, refactor the auth module': { mode: 'party' },
    '@claude write the tests and @codex update the docs': {
      mode: 'chain',
      steps: [step('a', 'claude'), step('b', 'codex', ['a'])],
    },
    'claude 说的对吗': { mode: 'single', steps: [step('a', 'codex')] },
  }
  const server = createServer(async (request, response) => {
    const body = JSON.parse(await new Response(request as never).text())
    const [, message = ''] = /^Message: (.*)$/m.exec(body.messages[1].content) ?? []
    const content = `<think>hm</think>\n\`\`\`json\n${JSON.stringify(plans[message])}\n\`\`\``
    response.end(JSON.stringify({ choices: [{ message: { content } }] }))
  })
  const address = await listen(server)
  onTestFinished(() => void server.close())

  const script = join(import.meta.dirname, 'team-plan-eval.ts')
  // The call must not block, since the server answers from this same process. "x" and "0" are no
  // case numbers and must be ignored.
  const { stdout } = await promisify(execFile)(
    process.execPath,
    [script, ...Object.keys(plans).map((text) => String(numberOf(text))), 'x', '0'],
    { env: { OMBREL_MODEL_URL: `${address}/v1`, OMBREL_MODEL_NAME: 'any' } },
  )
  expect(stdout).toMatch(/ok {3}\d+ms claude 做前端，codex 做后端\n {5}got split:claude,codex\n/)
  expect(stdout).toContain('INVALID (bad mode) Codex, refactor the auth module')
  expect(stdout).toContain('got chain:claude,codex<claude  want split:claude,codex')
  expect(stdout).toContain('refused (codex not asked) → nobody')
  // The split and the refusal count as right. The chain is wrong, but its agents are the wanted
  // ones, so no work went to a wrong teammate.
  expect(stdout).toContain(
    '2/4 right (50.0%), 1 invalid (→ regex fallback), 0 with work for the wrong teammate',
  )
})
