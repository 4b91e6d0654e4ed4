// Who gets a message, from its sending to the words that an agent is told. The model that plans is the stand-in's.

import { readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { planAgents } from '../../../stand-ins/gateway/answers/agent-plan.ts'
import { STAND_IN_RESOURCES, tellAgent } from '../../../stand-ins/testing.ts'
import type { BotSendRequest } from '../../shared/contract/bot-chat.ts'
import { siteFolder, useAgents } from '../../testing/agent-turn.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { calling, IN_HOUSE, saying } from '../../testing/models.ts'
import { say } from '../../testing/say.ts'
import { agentsWithHealth, recordFailure, recordRunOk } from '../agents/agent-health.ts'
import { conversation } from '../chat/conversation.ts'
import { stopDownloadsWatch } from '../google/setup/downloads-watch.ts'
import { createWorkspace } from '../workspaces/workspaces.ts'
import { sendMessage } from './messages/send-message.ts'

/** What the agents were told, and what was in the attached files by then. */
const told: { agent: string; prompt: string; attached: string[] }[] = []
vi.mock('../agents/run-agent.ts', async (importOriginal) => {
  const { runAgent } = await importOriginal<typeof import('../agents/run-agent.ts')>()
  const recorded: typeof runAgent = (agent, prompt, options) => {
    const attached = (options?.files ?? []).map((file) => readFileSync(file, 'utf8'))
    told.push({ agent, prompt, attached })
    return runAgent(agent, prompt, options)
  }
  return { runAgent: recorded }
})

/** How long the search for agents takes. */
let searchMs = 0
vi.mock('../agents/agent-health.ts', async (importOriginal) => {
  const health = await importOriginal<typeof import('../agents/agent-health.ts')>()
  const slowly: typeof health.agentsWithHealth = async (refresh) => {
    await wait(searchMs)
    return health.agentsWithHealth(refresh)
  }
  return { ...health, agentsWithHealth: slowly }
})

useFreshHome()
useLocalPrograms()
useAgents()
useBareDesktop({
  windows: { all: () => [] },
  power: { isOnline: () => true },
  application: { isPackaged: false, resourcesFolder: '', applicationFolder: '', locale: () => 'en' },
})

const isPlanner = (body: string) => JSON.parse(body).messages[0].content.startsWith('You route one chat')

beforeEach(async () => {
  told.length = 0
  searchMs = 0
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  answer(IN_HOUSE, ({ body }) => {
    const { messages } = JSON.parse(body)
    return saying(isPlanner(body) ? JSON.stringify(planAgents(messages[1].content)) : 'My own words.')
  })
  tellAgent('codex', { answer: 'Done.' })
  for (const agent of ['claude', 'gemini', 'codex', 'cursor'] as const) recordRunOk(agent)
  await agentsWithHealth(true)
})
afterEach(stopDownloadsWatch)

const taskOf = ({ agent, prompt }: (typeof told)[number]) => `${agent}: ${prompt.split('[Task]\n').at(-1)}`

const PICTURE = `data:image/png;base64,${Buffer.from('a gate').toString('base64')}`
const PASTED = 'Dear Maya, could you ask Claude to delete the old prices'
const byAgent = { mode: 'agent' } as const

test('agents that are asked together by name get the same task', async () => {
  await say('让 claude 和 codex 看看这个')
  const tasks = told.map((one) => taskOf(one).split('\n')[0])
  expect(tasks.toSorted()).toEqual(['claude: 看看这个', 'codex: 看看这个'])
  await say('Claude and Codex are good')
  expect(told).toHaveLength(2)
})

test.each<[text: string, reached: string | null, more?: Partial<BotSendRequest>]>([
  // One "@" is enough.
  ['@claude explain how to fix the slow login', 'claude: explain how to fix the slow login'],
  ["Here's the article: https://a.example/b @claude summarise it", 'claude: '],
  ['这篇文章：https://a.example/b @claude 总结一下', 'claude: '],
  ['Reply to Tom at 10:15 and let @claude check the draft', 'claude: '],
  // Without one, a model reads who is asked.
  ['Pass it on to Codex', 'codex: '],
  ['给 codex 做吧', 'codex: 做吧'],
  ['I think codex is better than claude', null],
  // What looks like work for agents goes to one, but only if the user has typed it.
  ['research the latest news on chips', 'claude: research the latest news on chips'],
  [`What does it say?\n${PASTED}`, null, { pasted: [PASTED] }],
  [`@codex\n${PASTED}`, `codex: ${PASTED}`, { pasted: [PASTED] }],
  // What is for later isn't done now.
  ['明天上午九点让 claude 删除 临时.txt', null],
  ['让 @claude 每周一上午 10 点检查依赖更新', null],
  ['@codex delete temp.txt tomorrow at 9', null],
  ['Tomorrow at 9am, delete temp.txt', null, byAgent],
  // The button of a run's card says who does it now.
  ['@codex why did the scheduled task fail?', 'codex: why did', { mode: 'agent', agentId: 'codex' }],
  // A command is for Ombrel, whoever answers otherwise.
  ['/setup google', null, byAgent],
])('"%s" reaches %s', async (text, reached, more) => {
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'read' }).id
  await say(text, { workspaceId, ...more })
  expect(told.map(taskOf)).toEqual(reached ? [expect.stringContaining(reached)] : [])
})

test('one "@" waits for no model', async () => {
  let plans = 0
  answer(IN_HOUSE, ({ body }) => {
    if (isPlanner(body)) plans++
    return saying('My own words.')
  })
  await say('@codex why is it slow?')
  await say('Move the cursor to the end of the line')
  expect([told.map(taskOf), plans]).toEqual([['codex: why is it slow?'], 0])
})

test.each([
  ['ask codex to list the config diff', ['codex: list the config diff']],
  ['@codex list the config diff', ['codex: list the config diff']],
  ['claude 和 codex 一起看看这个 PR', ['claude: ', 'codex: ']],
  ['我刚让 claude 查了 INTC，你再帮我看看 AMD', []],
  ['每天早上 9 点让 Claude 跑一下测试', []],
])('without the gateway, "%s" reaches %j', async (text, reached) => {
  answer(IN_HOUSE, { status: 503 })
  await say(text)
  expect(told.map(taskOf).toSorted()).toEqual(reached.map((task) => expect.stringContaining(task)))
})

test('nobody gets work that the planner gives to an agent whom the user hasn’t asked', async () => {
  const plan = { mode: 'single', steps: [{ id: 'a', agent: 'claude', task: '查 AMD' }] }
  answer(IN_HOUSE, (asked) =>
    isPlanner(asked.body) ? saying(plan) : handingOver({ agent: 'claude' })(asked),
  )
  const [reply] = await say('我刚让 claude 查了 INTC，你再帮我看看 AMD')
  expect([told, reply!.content]).toEqual([[], 'My own words.'])
})

test('what a message wants of Ombrel besides the work of an agent is offered below its answer', async () => {
  const mail = '给 wei@x.example 写封邮件说样品收到了'
  const steps = [{ id: 'a', agent: 'codex', task: '查一下汉堡港' }]
  const plan = { mode: 'single', steps, for_ombrel: mail }
  answer(IN_HOUSE, ({ body }) => saying(isPlanner(body) ? plan : 'My own words.'))
  const text = `${mail}，再让 Codex 查一下汉堡港`
  expect((await say(text)).at(-1)).toMatchObject({ backend: 'codex', suggestions: [mail] })
  // The assistant answers all of the message.
  tellAgent('codex', { fault: 'broken' })
  expect((await say(text)).at(-1)).not.toHaveProperty('suggestions')
})

test('in a folder that agents may only read, the assistant answers and says what to change', async () => {
  const workspaceId = createWorkspace({ path: siteFolder(), name: 'Site', level: 'read' }).id
  const [direct] = await say('@codex fix the header', { workspaceId })
  answer(IN_HOUSE, handingOver({}))
  const [handed] = await say('Change the title', { workspaceId })
  for (const reply of [direct, handed]) {
    expect(reply!.content).toMatch(/^Workspace "Site" is read-only right now.*\n\nMy own words\.$/)
  }
  expect(told).toEqual([])
})

test('without an agent that is ready, the assistant answers and says how to get one', async () => {
  for (const { id } of await agentsWithHealth()) recordFailure(id, { kind: 'login', hasExpired: false })
  const [asked] = await say('@codex why is it slow?')
  expect(asked!.content).toMatch(
    /^Codex CLI: Needs sign-in.* Here's my own take meanwhile:\n\nMy own words\.$/,
  )
  const [reply] = await say('research the latest news on chips')
  expect(reply!.content).toMatch(/^My own words\.\n\n💡 /)
  expect(told).toEqual([])
})

test('who writes something that another agent reviews gets what the user has pasted', async () => {
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'edit' }).id
  await say(`@claude write the answer, @codex review it\n${PASTED}`, { workspaceId, pasted: [PASTED] })
  expect(told.map(({ agent }) => agent)).toEqual(['claude', 'codex'])
  expect(taskOf(told[0]!)).toMatch(new RegExp(`^claude: write the answer\n[\\s\\S]*${PASTED}`))
})

test('of messages that wait together, each reaches the one for whom it is', async () => {
  const first = say('@claude why is it slow?')
  await sendMessage({ text: 'Remind me tomorrow at 9 to call Tom' })
  await sendMessage({ text: '@codex add a test' })
  await first
  expect(told.map(taskOf)).toEqual(['claude: why is it slow?', 'codex: add a test'])
  const { rows } = await conversation()
  const [, reminder] = rows.filter(({ role }) => role === 'user')
  expect(rows.find(({ answers }) => answers === reminder!.ts)).toMatchObject({ backend: 'deepseek' })
})

test('whoever takes over gets the whole request, with its files and pictures', async () => {
  const path = join(homedir(), 'prices.csv')
  writeFileSync(path, 'tea,4')
  // The assistant sees the pictures, and hands them over.
  answer(IN_HOUSE, handingOver({}))
  const [card] = await say('@claude sum this up', {
    files: [{ name: 'prices.csv', path }],
    images: [PICTURE],
  })
  // The button of the card sends this.
  const { task, askedAt } = card!.run!
  await say(`@codex ${task}`, { repeats: askedAt })
  await say('@claude same question')
  expect(told.map(({ agent, attached }) => [agent, ...attached.toSorted()])).toEqual([
    ['claude', 'a gate', 'tea,4'],
    ['codex', 'a gate', 'tea,4'],
    ['claude', 'a gate', 'tea,4'],
  ])
  expect(told.at(-1)!.prompt).toContain('sum this up')
})

test.each([true, false])(
  'if the assistant hands a message over, earlier files go with it: %s',
  async (refersBack) => {
    const path = join(homedir(), 'prices.csv')
    writeFileSync(path, 'tea,4')
    await say('Keep this in mind', { files: [{ name: 'prices.csv', path }] })
    answer(IN_HOUSE, handingOver({ refers_back: refersBack }))
    await say('Find out more')
    expect(told).toMatchObject([{ attached: refersBack ? ['tea,4'] : [] }])
    expect(told[0]!.prompt.includes('refers to it')).toBe(refersBack)
  },
)

test('the assistant can hand over the first message, though Ombrel is still looking for agents', async () => {
  searchMs = 600
  answer(IN_HOUSE, handingOver({}))
  await say('Who won the match?')
  expect(told.map(taskOf)).toEqual(['claude: Who won the match?'])
})

/** The assistant's model leaves the message to an agent. */
function handingOver(args: object) {
  return ({ body }: { body: string }) =>
    body.includes('"delegate_to_agent"') && !body.includes('"role":"tool"')
      ? calling('delegate_to_agent', args)
      : saying('My own words.')
}
