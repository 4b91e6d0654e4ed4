/*
 * Sends chat messages through whole turns and checks what becomes of the agents they call for: the
 * rows and cards in the chat, the files in the workspace, the requests to the in-house model and
 * the notifications. Local programs play the agents, and each test sets their script or fault with
 * tellAgent before it speaks. The in-house model answers with fixed words unless a test gives it
 * another answer. Tests about waiting or cancelling start a turn without awaiting it, act while it
 * runs, and then await its rows.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tellAgent } from '../../../../stand-ins/testing.ts'
import type { AgentChoice } from '../../../shared/contract/bot-chat.ts'
import { siteFolder, useAgents } from '../../../testing/agent-turn.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { calling, IN_HOUSE, saying } from '../../../testing/models.ts'
import { say } from '../../../testing/say.ts'
import { agentsWithHealth, recordRunOk } from '../../agents/agent-health.ts'
import { setAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { conversation } from '../../chat/conversation.ts'
import { acquireWorkspaceLock } from '../../workspaces/workspace-lock.ts'
import { createWorkspace, removeWorkspace, updateWorkspace } from '../../workspaces/workspaces.ts'
import { sendMessage } from '../messages/send-message.ts'
import { cancelTurn, runningTurn } from '../turn-slot.ts'

useFreshHome()
useLocalPrograms()
useAgents()
/**
 * Receives what is sent to the windows. The test of the streamed text clears it before each
 * message and reads the 'bot:delta' events from it.
 */
const send = vi.fn<(event: string, news: unknown) => void>()
const notified: string[] = []
useBareDesktop({
  windows: { all: () => [{ send }] as never },
  power: { isOnline: () => true },
  notifications: { isSupported: () => true, show: ({ body }) => notified.push(body) },
})

beforeEach(async () => {
  // A test that calls answer for the same route again replaces these words for the requests that
  // follow.
  answer(IN_HOUSE, saying('My own words.'))
  recordRunOk('codex')
  await agentsWithHealth(true)
})

/**
 * Only a request that offers the tool can be answered by calling it. The later request for the
 * final wording doesn't name the tool, so this tells the two apart.
 */
const mayHandOff = (request: string) => request.includes('"delegate_to_agent"')

/** The answer of a model that leaves the message to an agent. */
const handsOff = (wanted: { agent?: string } = {}) => calling('delegate_to_agent', wanted)

test('an agent that is asked does the work, and its answer may contain words of others', async () => {
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'edit' }).id
  tellAgent('codex', { script: 'echo new > b.txt' })
  // The card is posted before the agent begins and the reply after it has ended, hence this order
  // of the rows.
  const [card, reply] = await say('@codex add a page', { workspaceId })
  expect(card).toMatchObject({
    interim: true,
    run: { agent: 'codex', task: 'add a page', state: 'done', changes: [{ path: 'b.txt', kind: 'added' }] },
  })
  expect(reply).toMatchObject({ backend: 'codex', content: 'My own words.', quotesOthers: true })
})

test('what a single agent writes is shown while it works, with its steps if it has no card', async () => {
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'read' }).id
  const written = async (text: string, choice: AgentChoice = {}) => {
    send.mockClear()
    await say(text, { workspaceId, ...choice })
    // The text arrives in pieces, so the chunks of all delta events are joined to get what the
    // user has seen.
    const news = send.mock.calls.flatMap(([event, news]) => (event === 'bot:delta' ? [news] : []))
    return news.map((one) => (one as { chunk: string }).chunk).join('')
  }
  tellAgent('codex', { script: 'sleep 0.6' })
  const alone = await written('@codex why is it slow?')
  expect(alone).toMatch(/^I’ll have a look first\.\n/)
  expect(alone).not.toContain('Ran cat')
  // With two agents at work, the text of neither is streamed.
  expect(await written('@claude @codex why is it slow?')).toBe('')
  // Without the team setting no card is posted, so the streamed text is the place where the steps
  // appear.
  setAssistantSettings({ agentTeam: false })
  const withoutCard = await written('Why is it slow?', { mode: 'agent', agentId: 'codex' })
  expect(withoutCard).toMatch(/^I’ll have a look first\.\n\nRan cat a\.txt\n/)
})

test('an agent that is only talked about does nothing', async () => {
  const rows = await say('I think codex is better than claude')
  expect(rows).toMatchObject([{ backend: 'deepseek', content: 'My own words.' }])
})

test('another agent takes over on the same card when the first is out of quota', async () => {
  tellAgent('codex', { fault: 'out of quota' })
  const [card, reply] = await say('@codex why is it slow?')
  expect(card!.run).toMatchObject({ agent: 'claude', state: 'done' })
  // The switch happens during the run: the first leg fails, the card gets the other agent, and
  // this step records why.
  expect(card!.run!.steps).toContain('Codex CLI is out of quota — Claude Code takes over')
  expect(reply!.backend).toBe('claude')
  // From now on, Codex isn't asked in the first place.
  const [second] = await say('@codex why is it slow?')
  // This time the choice falls before the card is posted, so the explanation stands above the card
  // as its content and is not one of its steps.
  expect(second!.content).toMatch(/^Codex CLI: Out of quota .* — Claude Code takes this one\.$/)
})

test('when the agent that has taken over fails too, the card says so of that one', async () => {
  tellAgent('codex', { fault: 'out of quota' })
  tellAgent('claude', { fault: 'crashes' })
  const [card] = await say('@codex why is it slow?')
  // The error names the agent that the card has at the end, not the one it was posted for.
  expect(card!.run).toMatchObject({ agent: 'claude', error: "Claude Code didn't come through this time" })
})

// Each row holds the name used in the chat, the name of the program, its fault and the expected
// reply. The first two can differ, as with antigravity and agy.
test.each([
  ['codex', 'codex', 'crashes', /^Codex CLI didn't .*\n\nMy own words\.$/],
  ['antigravity', 'agy', 'denied', /^Antigravity wanted to .* it stopped \(twice\)\. .*\n\nMy own words\.$/],
] as const)(
  'the assistant answers in the place of an agent that fails, and says so (%s)',
  async (name, program, fault, words) => {
    tellAgent(program, { fault })
    const workspaceId = createWorkspace({ path: siteFolder(), level: 'edit' }).id
    const [card, reply] = await say(`@${name} why is it slow?`, { workspaceId })
    expect(card!.run).toMatchObject({ state: 'failed' })
    // The reply is the note about the failure, an empty line, and then the assistant's own answer.
    // It counts as the assistant's, so backend is 'deepseek'.
    expect(reply).toMatchObject({ backend: 'deepseek', content: expect.stringMatching(words) })
  },
)

test('who has gone elsewhere is told if neither the agent nor the assistant has brought anything', async () => {
  tellAgent('codex', { fault: 'crashes' })
  answer(IN_HOUSE, { status: 400 })
  // The list is shared by all tests of this file, so it is emptied to leave only what this turn
  // adds.
  notified.length = 0
  const [, failure] = await say('@codex why is it slow?')
  expect(failure!.role).toBe('system')
  expect(notified).toEqual([failure!.content])
})

test('what is said about agents is in the language of the answer', async () => {
  tellAgent('codex', { fault: 'crashes' })
  // A Chinese name within an English question must not switch the language of the note.
  const [, english] = await say('@codex who wrote 陈默 into this file?')
  expect(english!.content).toMatch(/^Codex CLI didn't come through/)
  // An explicit wish does switch it, and it still holds for the English question that follows.
  await say('用中文回答')
  const [, chinese] = await say('@codex why is it slow?')
  expect(chinese!.content).toMatch(/^Codex CLI 这次没跑起来/)
})

test('an agent that doesn’t stop printing is ended', async () => {
  tellAgent('codex', { fault: 'floods' })
  const [card] = await say('@codex why is it slow?')
  expect(card!.run).toMatchObject({ state: 'failed', error: "Codex CLI didn't come through this time" })
})

test('the model of the assistant can leave a message to an agent', async () => {
  // Both requests of the turn go to the same route: the first is answered by handing the message
  // over, the second by wording the result.
  answer(IN_HOUSE, ({ body }) => (mayHandOff(body) ? handsOff({ agent: 'codex' }) : saying('Written up.')))
  expect(await say('Who won the match last night?')).toMatchObject([
    { run: { agent: 'codex', task: 'Who won the match last night?', state: 'done' } },
    { backend: 'codex', content: 'Written up.' },
  ])
})

test('an agent that the user hasn’t asked for changes nothing, and nobody blames the settings of the folder', async () => {
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'edit' }).id
  answer(IN_HOUSE, ({ body }) => (mayHandOff(body) ? handsOff() : saying('Written up.')))
  const [card] = await say('Make it pretty', { workspaceId })
  // The folder allows edits, but the message names no agent and the model made the choice, so the
  // run could only read.
  expect(card!.run!.changes).toBeUndefined()
  expect(requests.at(-1)!.body).toContain('could only read the folder this time')
  // The model must be told of a limit of this run, not of a read-only workspace, since the level
  // is 'edit'.
  expect(requests.at(-1)!.body).not.toContain('READ-ONLY')
})

test('of messages that have waited together, each can ask an agent', async () => {
  let reply = () => {}
  // This answer is held back until reply is called, which keeps the first turn running while two
  // more messages arrive.
  answer(IN_HOUSE, async () => {
    await new Promise<void>((resolve) => {
      reply = resolve
    })
    return saying('Hello.')
  })
  const first = say('Hi')
  // Only once the request is out is the first turn sure to be under way, so that the next messages
  // have to wait.
  await vi.waitFor(() => expect(requests.some(({ route }) => route === IN_HOUSE)).toBe(true))
  await sendMessage({ text: '@codex why is it slow?' })
  await sendMessage({ text: 'It began today.' })
  // Applies to later requests. The one being held still gets 'Hello.'.
  answer(IN_HOUSE, saying('Written up.'))
  reply()
  expect(await first).toContainEqual(expect.objectContaining({ backend: 'codex', content: 'Written up.' }))
})

test('messages for different folders that have waited together are each carried out in their own', async () => {
  const shop = join(homedir(), 'shop')
  mkdirSync(shop)
  const [site, other] = [siteFolder(), shop].map((path) => createWorkspace({ path, level: 'edit' }).id)
  tellAgent('codex', { script: 'echo "$PWD" > where.txt' })
  const first = say('@codex what is in the news?')
  await sendMessage({ text: '@codex delete the old pages', workspaceId: site })
  // The last waiting message belongs to the other folder. If its workspace were used for all of
  // them, where.txt would end up in shop.
  await sendMessage({ text: 'Thanks!', workspaceId: other })
  await first
  expect(readdirSync(siteFolder())).toContain('where.txt')
  expect(readdirSync(shop)).toEqual([])
})

test('an agent may do no more than the user allows when it begins', async () => {
  const { id } = createWorkspace({ path: siteFolder(), level: 'edit' })
  tellAgent('codex', { script: 'echo new > b.txt' })
  answer(IN_HOUSE, ({ body }) => {
    if (!mayHandOff(body)) return saying('My own words.')
    // The level is lowered while the model is still deciding, so after the message was sent with
    // 'edit' and before an agent begins.
    updateWorkspace(id, { level: 'read' })
    return handsOff()
  })
  const [reply] = await say('Write a story about Ann', { workspaceId: id })
  expect(reply!.content).toMatch(/ is read-only right now/)
  expect(readdirSync(siteFolder())).toEqual(['a.txt'])
})

test('no agent works elsewhere when the user has removed the workspace of a waiting message', async () => {
  const { id } = createWorkspace({ path: siteFolder(), level: 'edit' })
  const first = say('Hi')
  await sendMessage({ text: '@codex delete the old pages', workspaceId: id })
  // The message was sent with a valid workspace, which disappears before its turn comes.
  removeWorkspace(id)
  await first
  const { rows } = await conversation()
  // No row has a run, so no card was posted and no agent was started in another place.
  expect(rows.filter(({ run }) => run)).toEqual([])
  expect(rows.at(-1)!.content).toMatch(/^The workspace for this was removed/)
})

test('nobody is asked before the user has said what to do', async () => {
  const before = requests.length
  const [reply] = await say('@claude')
  expect(reply!.content).toMatch(/^What should Claude Code do\?/)
  // Only the requests made since the message count, hence the slice from the earlier length.
  expect(requests.slice(before).filter(({ route }) => route === IN_HOUSE)).toEqual([])
})

test('agents that still wait for a folder when the turn is cancelled have ended too', async () => {
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'edit' }).id
  // The test itself holds the lock, so both agents are stuck waiting for the folder until the end
  // of the test.
  const release = await acquireWorkspaceLock(workspaceId)
  const asked = say('@claude @codex write a new page', { workspaceId })
  await vi.waitFor(() => expect(runningTurn()?.status).toMatch(/^Waiting for another teammate/))
  cancelTurn()
  const cancelled = { run: { state: 'cancelled' } }
  // Both cards must be closed although neither agent has got the folder, and the notice comes
  // after them.
  expect(await asked).toMatchObject([cancelled, cancelled, { content: 'Cancelled.' }])
  release()
})

test('a cancelled turn ends the agent', async () => {
  tellAgent('codex', { script: 'sleep 3; echo late > late.txt' })
  const workspaceId = createWorkspace({ path: siteFolder(), level: 'edit' }).id
  const asked = say('@codex add a page', { workspaceId })
  // The turn is cancelled only when the card has a log path, so that the cancellation meets a run
  // and not the preparations for it.
  await vi.waitFor(async () => expect((await conversation()).rows.at(-1)?.run?.logPath).toBeTruthy())
  cancelTurn()
  expect(await asked).toMatchObject([
    { run: { state: 'cancelled' } },
    { role: 'system', content: 'Cancelled.' },
  ])
  expect(existsSync(join(siteFolder(), 'late.txt'))).toBe(false)
})
