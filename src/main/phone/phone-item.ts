// What the phone leaves in the mailbox: meetings and clips, each a few sealed files. Ids and names in them become paths
// here, so they are taken from one form and from these lists only.

import { excerpt, inOneLine } from '../../shared/text.ts'
import { list, parsedJson, record, texts, trimmed } from '../../shared/untrusted.ts'
import { UnreadableError } from '../account/sync-envelope.ts'

export type ItemKind = 'meetings' | 'clips'

/** What an item shows to those who can't open it. */
export interface MailboxItem {
  id: string
  kind: ItemKind
  isSealed: boolean
  /** The key that it was sealed with. */
  kid: string
  files: string[]
  uploadedAt: string
}

/** With what its own description says, which is sealed too. */
export interface PhoneItem extends MailboxItem {
  title: string
  /** YYYY-MM-DD */
  day: string
  /** The application or site that a clip comes from. */
  source: string
  /** Its address in the web. */
  url: string
}

const ITEM_ID = /^\d{4}-\d{2}-\d{2}\/\d{2}-\d{2}-\d{2}_[a-z\d][a-z\d-]{0,63}$/
const DAY_AND_TIME = '2026-11-29/08-58-24'.length

/** An id without the words in it, which may be a meeting's title: for the log. */
export function logId(id: string): string {
  return oneLine(id, DAY_AND_TIME)
}

const numbered = (stem: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${stem}-${index + 1}.jpg`)

export const PHOTO_FILES = numbered('photo', 30)
export const CLIP_IMAGES = numbered('image', 5)

/** In the order in which they are fetched: the record tells whether the rest is worth it, and the recording is large. */
const FILES: Record<ItemKind, string[]> = {
  meetings: [
    'session.json',
    'transcript.md',
    'finalize.json',
    'notes.md',
    'photos.json',
    ...PHOTO_FILES,
    'audio.m4a',
  ],
  clips: ['clip.json', 'content.md', ...CLIP_IMAGES, 'file.pdf'],
}

export function filesToFetch({ kind, files }: Pick<MailboxItem, 'kind' | 'files'>): string[] {
  return FILES[kind].filter((name) => files.includes(name))
}

/** Null for an entry that no phone of ours has left. */
export function mailboxItem(entry: unknown, listed: ItemKind): MailboxItem | null {
  const { id, kind = listed, enc, kid, files, uploaded_at: uploadedAt } = record(entry)
  if (typeof id !== 'string' || !ITEM_ID.test(id)) return null
  if (kind !== 'meetings' && kind !== 'clips') return null
  return {
    id,
    kind,
    isSealed: enc === true,
    kid: trimmed(kid),
    files: texts(list(files).map((file) => record(file).name)),
    uploadedAt: trimmed(uploadedAt),
  }
}

/** The item as its description has it. Throws when that names no files, or one that the mailbox does not have (yet). */
export function applyMeta(item: MailboxItem, metaJson: string): PhoneItem {
  const meta = record(parsedJson(metaJson))
  if (!Array.isArray(meta.files)) throw new UnreadableError('meta.json does not list the files')
  const files = texts(meta.files)
  const missing = files.find((name) => !item.files.includes(name))
  if (missing !== undefined) {
    throw new UnreadableError(`${oneLine(missing, 40)} is listed in meta.json but not in the mailbox`)
  }
  const url = trimmed(meta.url)
  return {
    ...item,
    files,
    title: oneLine(trimmed(meta.title), 200),
    day: oneLine(trimmed(meta.captured_at) || item.uploadedAt, 10),
    source: oneLine(trimmed(meta.source), 80),
    url: url.length <= 2048 && /^https?:\/\/\S+$/i.test(url) ? url : '',
  }
}

/** What a phone or a model wrote, as a part of one line. */
export function oneLine(text: string, length: number): string {
  return excerpt(inOneLine(text.replace(/[\x00-\x1f\x7f]/g, ' ')), 0, length)
}
