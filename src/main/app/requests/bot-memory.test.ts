/*
 * Tests the memory requests on a simulated desktop with two open pages. One page asks while the
 * other only listens, so its count of `bot:memoriesChanged` shows that a change also reaches a
 * window that didn't ask for it. The steps build on each other, and the count runs through the
 * whole test.
 */
import { expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { connectRooms } from '../connect-rooms.ts'
import { registerRequests } from './register.ts'

useFreshHome()
useLocalPrograms()

test('a page can store, correct and delete memories, and every window is told', async () => {
  const desk = createDesk()
  useDesktop(desk)
  registerRequests()
  connectRooms()
  const open = () =>
    desk.seat.openPage(desk.windows.create({ route: '', width: 800, height: 600, show: true }))
  const [page, other] = [open(), open()]
  const changes = () => other.received.filter(([channel]) => channel === 'bot:memoriesChanged').length

  // The page sends only the text; the name in the answer is what later requests refer to.
  const { name } = (await page.ask('bot:memoryRemember', 'I like tea')) as { name: string }
  expect(changes()).toBe(1)
  expect(await page.ask('bot:memories')).toMatchObject([{ name, description: 'I like tea' }])
  await page.ask('bot:memoryUpdateBody', name, 'Green tea', 'I like tea')
  expect(await page.ask('bot:memoryRead', name)).toMatchObject({ body: 'Green tea' })
  expect(changes()).toBe(2)
  // The answer to a deletion is just what a restoration takes. The corrected text comes back, not
  // the first one.
  await page.ask('bot:memoryRestore', await page.ask('bot:memoryDelete', name))
  expect(await page.ask('bot:memoryRead', name)).toMatchObject({ body: 'Green tea' })
  await page.ask('bot:memoryDelete', name)
  expect([await page.ask('bot:memories'), await page.ask('bot:memoryRead', name)]).toEqual([[], null])
  // Storing, correcting, deleting, restoring and deleting again make five; reading adds nothing.
  expect(changes()).toBe(5)
  await expect(page.ask('bot:memoryRemember', ' ')).rejects.toThrow('empty')

  expect(await page.ask('bot:memoryProfile')).toBeNull()
  // The line breaks around the text are there to show that the profile comes back trimmed.
  writeData('memory/PROFILE.md', '\nAnn, designer.\n')
  expect(await page.ask('bot:memoryProfile')).toEqual({
    text: 'Ann, designer.',
    updatedAt: expect.any(Number),
  })
})
