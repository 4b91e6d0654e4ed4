// Makes the items that the user's phone sends to Ombrel, for a recording or a shared text. Each item has several encrypted files.

import { encryptFile, itemKey, keyId } from '../../src/main/account/sync-envelope.ts'
import { localDateStamp } from '../../src/shared/text.ts'
import { pad2 } from '../../src/shared/two-digits.ts'
import { type Conversation, transcriptBlock } from '../conversations.ts'
import type { Account } from '../tokens.ts'
import { syncKeyOf } from './account.ts'
import { silence } from './silence.ts'
import type { PhoneItem } from './state.ts'

type Files = Record<string, string | Buffer>

interface Recording {
  /** JPEG pictures in base64. */
  photos: string[]
  /** The size of the sound file. If 0, it is as small as possible. */
  soundBytes: number
}

/** A sample conversation as if the phone had recorded it in a room, and it had just ended. */
export function recordingOf(
  account: Account,
  { title, language, utterances }: Conversation,
  { photos, soundBytes }: Recording,
): PhoneItem {
  const seconds = Math.ceil(utterances.at(-1)!.endMs / 1000)
  const now = Date.now()
  const times = {
    started_at: new Date(now - seconds * 1000).toISOString(),
    ended_at: new Date(now).toISOString(),
  }
  const session = { title, ...times, status: 'closed', mode: 'ios', kind: 'meeting', language }
  const taken = photos.map((_, index) => ({
    file: `photo-${index + 1}.jpg`,
    offset: Math.round((seconds * (index + 1)) / (photos.length + 1)),
  }))
  const files: Files = {
    'session.json': JSON.stringify(session),
    // The phone has only one microphone, so it can't tell the speakers apart.
    'transcript.md': utterances.map((one) => transcriptBlock({ ...one, label: 'Room' })).join(''),
    'audio.m4a': silence(seconds, soundBytes),
    ...(taken.length > 0 && { 'photos.json': JSON.stringify(taken) }),
    ...pictures('photo', photos),
  }
  return sealed(account, 'meetings', { title, started_at: times.started_at, language }, files)
}

export function clipOf(account: Account, text: string, url: string, photos: string[]): PhoneItem {
  const title = text.split('\n')[0]!.replace(/^#+ /, '').slice(0, 200)
  const about = { title, captured_at: new Date().toISOString(), source: url ? 'Safari' : 'Notes', url }
  const files = { 'clip.json': JSON.stringify(about), 'content.md': text, ...pictures('image', photos) }
  return sealed(account, 'clips', about, files)
}

const pictures = (stem: string, photos: string[]): Files =>
  Object.fromEntries(photos.map((photo, index) => [`${stem}-${index + 1}.jpg`, Buffer.from(photo, 'base64')]))

function sealed(
  account: Account,
  kind: PhoneItem['kind'],
  about: { title: string; [detail: string]: string },
  files: Files,
): PhoneItem {
  const key = syncKeyOf(account)
  const id = idFor(about.title)
  const meta = JSON.stringify({ ...about, files: Object.keys(files) })
  const ownKey = itemKey(key, kind, id)
  const seal = ([name, content]: [string, string | Buffer]) => [
    name,
    encryptFile(Buffer.from(content), name, ownKey).toString('base64'),
  ]
  return {
    id,
    kind,
    kid: keyId(key),
    uploadedAt: new Date().toISOString(),
    files: Object.fromEntries(Object.entries({ 'meta.json': meta, ...files }).map(seal)),
  }
}

function idFor(title: string): string {
  const now = new Date()
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(pad2).join('-')
  const words = title.toLowerCase().match(/[a-z0-9]+/g) ?? ['recording']
  return `${localDateStamp(now)}/${time}_${words.join('-').slice(0, 40)}`
}
