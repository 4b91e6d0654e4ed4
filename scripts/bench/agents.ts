// Measures what coding agents cost the user's time in the pages.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tellAgent } from '../../stand-ins/testing.ts'
import { timeOfFirstLook } from './chat.ts'
import { type Figure, medians } from './figure.ts'
import { IN_PAGE } from './in-page.ts'
import type { Subject } from './subject.ts'

const ROUNDS = 5
const PROGRAMS = ['claude', 'codex', 'agy', 'cursor-agent'] as const

const CHANGES = `
  ${IN_PAGE}
  const buttons = () => [...document.querySelectorAll('button')].filter((one) => one.textContent === 'View changes')
`

export async function measureAgents(subject: Subject): Promise<Figure[]> {
  return [await measureStuckAgents(subject), await measureDiff(subject)]
}

/** Measures the first look at the chat, which lists the agents, while none of their programs answers. */
async function measureStuckAgents(subject: Subject): Promise<Figure> {
  const open = (fault?: 'stuck') =>
    timeOfFirstLook(subject, 'Team', () => {
      for (const program of PROGRAMS) tellAgent(program, fault && { fault })
    })
  const times = await medians(ROUNDS, { ready: () => open(), stuck: () => open('stuck') })
  for (const program of PROGRAMS) tellAgent(program)
  return {
    name: 'The chat opens while four agents hang',
    value: times.stuck,
    unit: 'ms',
    yardstick: { name: 'while they answer', value: times.ready },
    limit: 1.5,
  }
}

/** Measures the time from the click until the lines that an agent has changed are shown. */
async function measureDiff(subject: Subject): Promise<Figure> {
  await subject.quit()
  await subject.start()
  const folder = join(subject.home, 'project')
  mkdirSync(folder)
  writeFileSync(join(folder, 'a.txt'), 'one')
  const workspaceId = await subject.run<string>(
    `return (await ombrel.workspaces.create({ path: ${JSON.stringify(folder)}, level: 'edit' })).id`,
  )
  // The changes of a single file are only shown up to a limit, so the many lines are in many files.
  const change = async (files: number, lines: number) => {
    const script = `for n in $(seq ${files}); do seq -f 'line %.0f' ${lines} > ${files}-$n.txt; done`
    tellAgent('codex', { script })
    await subject.run(`
      ${CHANGES}
      openView('Chat')
      await appears('textarea')
      const before = buttons().length
      await ombrel.bot.send({ text: '@codex write ${files} files', workspaceId: '${workspaceId}' })
      await until(() => buttons().length > before)`)
  }
  await change(1, 500)
  await change(50, 1000)
  const open = (at: number) => () =>
    subject.run<number>(`
      ${CHANGES}
      return await timeToOpen(
        async () => {
          document.querySelector('[role=dialog] button[aria-label=Close]')?.click()
          await disappears('[role=dialog]')
        },
        async () => {
          buttons()[${at}].click()
          await until(() => document.querySelector('[role=dialog]')?.textContent.includes('+line 1'))
        })`)
  const times = await medians(ROUNDS * 3, { short: open(0), long: open(1) })
  tellAgent('codex')
  return {
    name: 'An agent’s changes open with 50,000 lines',
    value: times.long,
    unit: 'ms',
    yardstick: { name: 'with 500 lines', value: times.short },
    limit: 1.5,
  }
}
