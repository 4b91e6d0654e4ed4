import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.doUnmock('./update-meeting.ts')
  vi.resetModules()
})

test.each([
  ['without a name', {}],
  ['with the name of another', { name: 'save_memory' }],
])('a tool %s throws an error when the application starts', async (_, updateMeeting) => {
  vi.doMock('./update-meeting.ts', () => ({ updateMeeting }))
  await expect(import('./tools.ts')).rejects.toThrow(
    `[bot] malformed tool definition: ${JSON.stringify(updateMeeting)}`,
  )
})
