import { expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { installedSkillsNow } from '../../service/skills.ts'
import { toolHandlers } from './tools.ts'

useFreshHome()
useLocalPrograms()

const VAULT = 'POST /functions/v1/credential-vault'

test('the list of skills is fetched again after a connection has changed', async () => {
  const desk = createDesk()
  useDesktop(desk)
  const page = desk.seat.openPage(desk.windows.create({ route: '', width: 100, height: 100 }))
  const skills = JSON.stringify({ skills: [{ id: 'github', name: 'GitHub', status: 'needs_auth' }] })
  answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: skills }] } } })
  // Tells whether asking for the skills caused a new request. The call also fills the cache again,
  // so each check starts from a filled one.
  const fetchesAgain = async () => {
    const before = requests.filter(({ route }) => route === 'POST /mcp').length
    await installedSkillsNow()
    return requests.filter(({ route }) => route === 'POST /mcp').length > before
  }
  expect(await fetchesAgain()).toBe(true)

  answer(VAULT, { status: 500 })
  // The vault answers with 500, so nothing was disconnected: the cache stays and the page hears
  // nothing.
  await toolHandlers['tools:disconnect']('github')
  expect([await fetchesAgain(), page.received]).toEqual([false, []])
  await toolHandlers['tools:saveCredential']('github', 'key')
  // `splice(0)` empties the received messages, so the last check sees only its own.
  expect([await fetchesAgain(), page.received.splice(0)]).toEqual([true, [['connections-changed']]])

  answer(VAULT, {})
  await toolHandlers['tools:disconnect']('github')
  expect([await fetchesAgain(), page.received]).toEqual([true, [['connections-changed']]])
})
