// What the user captures becomes a page of Knowledge. The note at its end says where it comes from, and by that note
// the page is sorted in.

import type { IngestAttachment, IngestResult, IngestSource } from '../../shared/contract/knowledge.ts'
import { stampOf } from '../../shared/dates/day-labels.ts'
import { excerpt } from '../../shared/text.ts'
import { firstLine } from '../documents/distill.ts'
import { ingestDocument } from '../documents/ingest.ts'
import { getKnowledgeWiki } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { assistChat } from '../gateway/models.ts'
import { appendTimelineEvent } from '../knowledge/journal.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { getActiveSession } from '../service/active-session.ts'
import { runOcr } from './picture-text.ts'

const TITLE_CHARS = 60
/** Less is what a reader of pictures sees in lines and icons. */
const LEAST_TEXT = 8

/** Most of it is for the evening review, which is still to come. */
interface SaveOptions {
  /** Else the page goes to the wiki for captures. */
  wiki?: string
  /** Without a notification, where the user is told in another way. */
  quiet?: boolean
  /** What the line in the day's journal begins with. */
  icon?: string
  /** When it happened, if not now. */
  at?: Date
}

export async function saveTextToKnowledge(
  text: string,
  sourceNote: string,
  attachments: IngestAttachment[] = [],
  options: SaveOptions = {},
): Promise<IngestResult> {
  const title = excerpt(firstLine(text), 0, TITLE_CHARS) || undefined
  const source = { kind: 'text', text: `${text}\n\n---\n${sourceNote}`, title } as const
  return save(source, attachments, { icon: '📸', ...options })
}

export function saveFileToKnowledge(path: string, options: SaveOptions = {}): Promise<IngestResult> {
  return save({ kind: 'file', path }, [], { icon: '📄', ...options })
}

/** Saves what can be read in a picture, and the picture with it. */
export async function saveImageToKnowledge(pngPath: string): Promise<void> {
  const text = await runOcr(pngPath)
  if (text.replace(/\s/g, '').length < LEAST_TEXT) {
    notify('Ombrel', 'No readable text in that screenshot — nothing saved.')
    return
  }
  const note = `Captured from a screenshot on ${stampOf(Date.now())}.`
  await saveTextToKnowledge(text, note, [{ path: pngPath, caption: 'Screenshot' }])
}

async function save(
  source: IngestSource,
  attachments: IngestAttachment[],
  { wiki, quiet, icon = '', at }: SaveOptions,
): Promise<IngestResult> {
  const target = wiki ?? (await resolveCaptureWiki())
  const page = await ingestDocument({ source, wiki: target, attachments }, { chat: assistChat })
  if (!quiet) notify('Saved to Knowledge', page.title)
  appendTimelineEvent(icon, page.title, at)
  return page
}

/** What is captured during a meeting goes where the meeting goes. */
async function resolveCaptureWiki(): Promise<string> {
  return (await wikiOfRunningMeeting().catch(() => null)) || getKnowledgeWiki()
}

async function wikiOfRunningMeeting(): Promise<string | undefined> {
  const session = await getActiveSession()
  return session ? (await getMeeting(session.id))?.wiki : undefined
}
