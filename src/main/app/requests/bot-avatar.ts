/*
 * Lets the user choose a picture for the assistant and gives it to pages as a data URL. Picking
 * copies the file into the data folder, and showing reads that copy, so the original may be moved
 * or deleted afterwards.
 */
import { readFile, stat } from 'node:fs/promises'
import { desktop } from '../../../platform/desktop.ts'
import type { BotAvatarRequests } from '../../../shared/contract/bot-avatar.ts'
import { setAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { dailyMood } from '../../assistant/persona/daily-mood.ts'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { pushToAll } from '../../windows/push.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * A file of exactly 4,194,304 bytes still passes. The messages in `TOO_LARGE` name the limit as
 * well, so they have to change with it.
 */
const LARGEST_AVATAR_BYTES = 4 * 1024 * 1024

export const botAvatarHandlers: HandlersOf<BotAvatarRequests> = {
  'bot:mood': dailyMood,
  'bot:pickAvatarImage': pickAvatarImage,
  'bot:avatarImage': avatarImage,
}

/** The file has this name whatever its format is, which is recognised by its first bytes. */
function avatarPath(): string {
  return dataPath('bot', 'avatar.png')
}

const PICTURE = {
  en: { title: 'Choose an avatar image', images: 'Images' },
  zh: { title: '选择头像图片', images: '图片' },
}

const TOO_LARGE = {
  en: 'Image is larger than 4 MB — pick a smaller one.',
  zh: '图片超过 4 MB——请换一张小一点的。',
}

async function pickAvatarImage(): Promise<{ ok: boolean }> {
  const texts = PICTURE[resolveUiLanguage()]
  const [chosen] = await desktop.dialogs.openFiles({
    title: texts.title,
    filters: [{ name: texts.images, extensions: ['png', 'jpg', 'jpeg', 'webp'] }],
  })
  // A cancelled dialog leaves the stored picture and the setting as they were.
  if (!chosen) return { ok: false }
  // The size is checked before the file is read, so a huge file isn't loaded into memory just to
  // be refused.
  if ((await stat(chosen)).size > LARGEST_AVATAR_BYTES) throw new ErrorForUser(TOO_LARGE)
  // Written in one step, so that the former picture stays when the disk is full.
  writeFileAtomicSync(avatarPath(), await readFile(chosen))
  // The setting and the event follow the write. If the write throws, neither happens, and a window
  // that asks for the picture on the event finds the new one.
  setAssistantSettings({ avatar: 'image' })
  pushToAll('avatar:changed')
  return { ok: true }
}

async function avatarImage(): Promise<string> {
  try {
    const image = await readFile(avatarPath())
    return `data:${imageType(image)};base64,${image.toString('base64')}`
  } catch {
    // A picture that is missing or can't be read gives an empty string rather than an error.
    return ''
  }
}

function imageType(image: Buffer): string {
  if (image.subarray(0, 3).equals(Buffer.from([0xff, 0xd8, 0xff]))) return 'image/jpeg'
  // Other formats, such as WAV, start with RIFF too, so bytes 8 to 11 must also say WEBP.
  if (image.toString('latin1', 0, 4) === 'RIFF' && image.toString('latin1', 8, 12) === 'WEBP') {
    return 'image/webp'
  }
  // Whatever matches neither signature counts as PNG, even a file too short to hold one.
  return 'image/png'
}
