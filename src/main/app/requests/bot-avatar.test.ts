/*
 * Tests picking and showing the assistant's picture by calling the handlers directly, without a
 * page. The file dialog is replaced by one that returns `chosen`, and a single fake window
 * collects in `pushed` the events that it is sent.
 */
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { getAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { botAvatarHandlers } from './bot-avatar.ts'

let chosen: string[] = []
const pushed: string[] = []

useFreshHome()
useBareDesktop({
  dialogs: { openFiles: async () => chosen },
  windows: { all: () => [{ send: (event: string) => pushed.push(event) }] as never },
})

const pick = botAvatarHandlers['bot:pickAvatarImage'] as () => Promise<{ ok: boolean }>
const show = botAvatarHandlers['bot:avatarImage'] as () => Promise<string>

function choose(image: Uint8Array): void {
  // The name ends in .png for every format, so the type in the data URL can come only from the
  // bytes.
  chosen = [join(homedir(), 'chosen.png')]
  writeFileSync(chosen[0]!, image)
}

test('the chosen picture becomes that of the assistant, whatever ending its name has', async () => {
  // These two checks must come before the first `choose`: no picture is stored yet, and the empty
  // `chosen` acts like a cancelled dialog.
  expect(await show()).toBe('')
  expect(await pick()).toEqual({ ok: false })
  for (const [image, type] of [
    [Buffer.from([0xff, 0xd8, 0xff, 0xe0]), 'image/jpeg'],
    [Buffer.from('RIFF1234WEBPVP8 '), 'image/webp'],
    [Buffer.from([0x89, 0x50, 0x4e, 0x47]), 'image/png'],
  ] as const) {
    choose(image)
    expect(await pick()).toEqual({ ok: true })
    expect(await show()).toBe(`data:${type};base64,${image.toString('base64')}`)
  }
  expect(getAssistantSettings().avatar).toBe('image')
  // One event for each of the three pictures; the cancelled dialog added none.
  expect(pushed).toEqual(Array(3).fill('avatar:changed'))
})

test('a picture has at most 4 MB', async () => {
  // Exactly 4 MB, which is 4,194,304 bytes, is still accepted, and one byte more is refused.
  choose(Buffer.alloc(4 * 1024 * 1024))
  expect(await pick()).toEqual({ ok: true })
  choose(Buffer.alloc(4 * 1024 * 1024 + 1))
  await expect(pick()).rejects.toThrow('Image is larger than 4 MB — pick a smaller one.')
})
