// Keeps the message that the user is writing, and messages that could not be sent, in the browser's storage, so that they are
// still there after a restart. Pictures are stored apart from the texts, because they may be too large for the storage. Then at
// least the texts are kept.

import { languageOfText } from '../../src/shared/words/language-of-text.ts'
import { rememberDrafts } from '../app/account-drafts.ts'
import type { ChatRow, Draft } from './messages.ts'

interface Words {
  draft: Pick<Draft, 'text' | 'files' | 'pasted'>
  /** Messages that the core has not confirmed. */
  unsent: ChatRow[]
}

const words = rememberDrafts<Words>('ombrel.chat.words')
/** The pictures of each message, by its time stamp, or by `DRAFT` for the message that is being written. */
const pictures = rememberDrafts<Record<string, string[]>>('ombrel.chat.pictures')

const DRAFT = 'draft'

export function keptDraft(): Partial<Draft> {
  return { ...words.unsaved().draft, images: pictures.unsaved()[DRAFT] ?? [] }
}

export function keepDraft({ text, files, images, pasted }: Draft): void {
  if (text || files.length > 0) words.keep({ draft: { text, files, pasted } })
  else words.forget(['draft'])
  keepPictures(DRAFT, images)
}

export const NOT_SENT = { en: "That didn't send — try once more.", zh: '这条没发出去，再试一次。' }

export function keptMessages(): ChatRow[] {
  const images = pictures.unsaved()
  return (words.unsaved().unsent ?? []).map((row) => ({
    ...row,
    images: images[row.ts],
    isSending: false,
    // A message without a known problem was still being sent when the page closed.
    problem: row.problem ?? NOT_SENT[languageOfText(row.content)],
  }))
}

export function keepMessages(rows: ChatRow[]): void {
  const unsent = rows.filter(({ isSending, problem }) => isSending || problem)
  const before = words.unsaved().unsent ?? []
  if (unsent.length === 0 && before.length === 0) return
  for (const { ts } of before) if (!unsent.some((row) => row.ts === ts)) pictures.forget([String(ts)])
  for (const { ts, images = [] } of unsent) keepPictures(String(ts), images)
  if (unsent.length === 0) words.forget(['unsent'])
  else words.keep({ unsent: unsent.map(({ images, ...row }) => row) })
}

function keepPictures(of: string, images: string[]): void {
  const kept = pictures.unsaved()[of]
  if (images.length === 0) pictures.forget([of])
  else if (kept !== images) pictures.keep({ [of]: images })
}
