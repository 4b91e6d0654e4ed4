// A snap that the user asks the assistant about. The chat gets a smaller picture; a page that is made of it gets the snap.

import { existsSync, readFileSync } from 'node:fs'
import { desktop, type PictureType } from '../../platform/desktop.ts'
import { sendToMainWindow } from '../windows/main-window.ts'

const CHAT_WIDTH = 1280
const KNOWN_SNAPS = 8

/** The files of the last snaps by the pictures that went to the chat, the oldest first. */
const files = new Map<string, string>()

/** Sends the question with the picture, as if the user had written it. */
export async function snapToChat(file: string, question: string): Promise<void> {
  const picture = await scaledSnap(readFileSync(file), CHAT_WIDTH, 'image/jpeg')
  files.delete(picture)
  files.set(picture, file)
  const [oldest] = files.keys()
  if (files.size > KNOWN_SNAPS) files.delete(oldest!)
  sendToMainWindow('snap:ask', { text: question, images: [picture] })
}

/** The snap behind a picture in the chat; null when it was none, or is gone. */
export function originalSnapFile(picture: string): string | null {
  const file = files.get(picture)
  return file && existsSync(file) ? file : null
}

/** As a data URL. */
export async function scaledSnap(picture: Uint8Array, width: number, type: PictureType): Promise<string> {
  const scaled = await desktop.pictures.scale(picture, width, type)
  if (!scaled) throw new Error('Could not read that screenshot.')
  return scaled
}
