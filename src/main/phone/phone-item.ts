// Reads the description of an item in the mailbox. An item is a meeting or a clip from the phone and consists of
// several encrypted files. Its id and the names of its files become paths here, so only known forms are accepted.

import { dayOf } from '../../shared/dates/days.ts'
import { eventLocalDate } from '../../shared/dates/event-times.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { list, parsedJson, record, texts, trimmed } from '../../shared/untrusted.ts'
import { UnreadableError } from '../account/sync-envelope.ts'

export type ItemKind = 'meetings' | 'clips'

/** The part of the description that isn't encrypted. */
export interface MailboxItem {
  id: string
  kind: ItemKind
  isEncrypted: boolean
  /** The id of the key with which the files were encrypted. */
  kid: string
  files: string[]
  uploadedAt: string
}

/** An item with the rest of its description, which is encrypted too. */
export interface PhoneItem extends MailboxItem {
  title: string
  /** When the clip was saved: YYYY-MM-DD. */
  day: string
  /** The application or site that a clip comes from. */
  source: string
  /** The web address of a clip, or an empty text. */
  url: string
}

const ITEM_ID = /^\d{4}-\d{2}-\d{2}\/\d{2}-\d{2}-\d{2}_[a-z\d][a-z\d-]{0,63}$/
const DAY_AND_TIME = '2026-11-29/08-58-24'.length

/** Returns an id for the log, without its words, which may be the title of a meeting. */
export function logId(id: string): string {
  return oneLine(id, DAY_AND_TIME)
}

const numbered = (stem: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${stem}-${index + 1}.jpg`)

export const PHOTO_FILES = numbered('photo', 30)
export const CLIP_IMAGES = numbered('image', 5)

/**
 * The files of each kind of item, in the order in which they are downloaded. The record comes first, since the others
 * are useless without a valid one, and the large recording comes last.
 */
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

/** Reads an entry of the mailbox. Returns null if its id or kind is not one that Ombrel on a phone would send. */
export function mailboxItem(entry: unknown, listed: ItemKind): MailboxItem | null {
  const { id, kind = listed, enc, kid, files, uploaded_at: uploadedAt } = record(entry)
  if (typeof id !== 'string' || !ITEM_ID.test(id)) return null
  if (kind !== 'meetings' && kind !== 'clips') return null
  return {
    id,
    kind,
    isEncrypted: enc === true,
    kid: trimmed(kid),
    files: texts(list(files).map((file) => record(file).name)),
    uploadedAt: trimmed(uploadedAt),
  }
}

/** Thrown for an item of which the phone has not sent all files yet. */
export class StillUploading extends Error {}

/** Adds the encrypted description to an item. Throws an error if it lists no files, or one that the mailbox doesn't have. */
export function applyMeta(item: MailboxItem, metaJson: string): PhoneItem {
  const meta = record(parsedJson(metaJson))
  if (!Array.isArray(meta.files)) throw new UnreadableError('meta.json does not list the files')
  const files = texts(meta.files)
  const missing = files.find((name) => !item.files.includes(name))
  if (missing !== undefined) {
    throw new StillUploading(`${oneLine(missing, 40)} is listed in meta.json but not in the mailbox`)
  }
  const url = trimmed(meta.url)
  return {
    ...item,
    files,
    title: oneLine(trimmed(meta.title), 200),
    day: localDay(trimmed(meta.captured_at)) || localDay(item.uploadedAt),
    source: oneLine(trimmed(meta.source), 80),
    url: url.length <= 2048 && /^https?:\/\/\S+$/i.test(url) ? url : '',
  }
}

/** The local day of a moment that the phone gives in UTC; empty if the text isn't a time. */
function localDay(moment: string): string {
  const date = eventLocalDate(moment)
  return date ? dayOf(date.getTime()) : ''
}

/** Turns a text from a phone or a model into one line of limited length. */
export function oneLine(text: string, length: number): string {
  return excerpt(inOneLine(text.replace(/[\x00-\x1f\x7f]/g, ' ')), 0, length)
}
