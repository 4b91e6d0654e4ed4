// Sends a snap (a screenshot of a part of the screen) to the chat, where the user asks the assistant about it. The chat
// gets a smaller picture. If the assistant makes a page from it, the page gets the original file.

import { existsSync, readFileSync } from 'node:fs'
import { desktop, type PictureType } from '../../platform/desktop.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { sendToMainWindow } from '../windows/main-window.ts'

const CHAT_WIDTH = 1280
const KNOWN_SNAPS = 8

/** The original files of the last snaps, by the smaller picture that was sent to the chat. The oldest comes first. */
const filesByPicture = new Map<string, string>()

/** Sends the question with the picture, as if the user had written it. */
export async function snapToChat(file: string, question: string): Promise<void> {
  const picture = await scaledSnap(readFileSync(file), CHAT_WIDTH, 'image/jpeg')
  filesByPicture.delete(picture)
  filesByPicture.set(picture, file)
  const [oldest] = filesByPicture.keys()
  if (filesByPicture.size > KNOWN_SNAPS) filesByPicture.delete(oldest!)
  sendToMainWindow('snap:ask', { text: question, images: [picture] })
}

/** Returns the original file of a picture in the chat, or null if the picture wasn't a snap or the file is gone. */
export function originalSnapFile(picture: string): string | null {
  const file = filesByPicture.get(picture)
  return file && existsSync(file) ? file : null
}

/** Returns a picture of this width as a data URL. */
export async function scaledSnap(picture: Uint8Array, width: number, type: PictureType): Promise<string> {
  const scaled = await desktop.pictures.scale(picture, width, type)
  if (!scaled) throw new ErrorForUser({ en: 'Could not read that screenshot.', zh: '没能读取这张截图。' })
  return scaled
}
