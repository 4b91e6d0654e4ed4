// Makes knowledge pages from texts, files and pictures that the user captures. A note at the end of a text says where
// it comes from. `captureVia` (documents/document-page.ts) recognises this note.

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { IngestAttachment, IngestResult, IngestSource } from '../../shared/contract/wiki.ts'
import { stampOf } from '../../shared/dates/day-labels.ts'
import { textIn } from '../../shared/interface-language.ts'
import { excerpt } from '../../shared/text.ts'
import { firstLine } from '../documents/distill.ts'
import { type IngestOptions, ingestDocument } from '../documents/ingest.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { findHelperProgram } from '../foundation/helper-program.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { confirmInPassing, notify } from '../foundation/system/notify.ts'
import { assistChat } from '../gateway/models.ts'
import { appendTimelineEvent } from '../knowledge/journal.ts'
import { captureWiki } from '../knowledge/wikis.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { getActiveSession } from '../service/active-session.ts'
import { sendToMainWindow } from '../windows/main-window.ts'

const TITLE_CHARS = 60
/** With fewer characters, the text in a picture is probably only lines and icons that look like letters. */
const LEAST_TEXT = 8
const READING_MS = 15_000
const TEXT_BYTES = 4 * 1024 * 1024

/** Most of these options are for the evening review. */
interface SaveOptions extends Pick<IngestOptions, 'quotesMail' | 'quotesOthers'> {
  /**
   * The wiki for the page. By default that of the running meeting, or the one that the user has chosen for captures.
   */
  wiki?: string
  /** Shows no notification, for callers that tell the user in another way. */
  quiet?: boolean
  /** The sign at the beginning of the line in the day's journal. */
  icon?: string
  /** The time of the line in the journal, if it isn't now. */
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

/** Makes a page of a text that somebody has written for it. */
export function savePageToKnowledge(
  title: string,
  text: string,
  attachments: IngestAttachment[],
  options: SaveOptions & Pick<IngestOptions, 'via'>,
): Promise<IngestResult> {
  return save({ kind: 'text', text, title }, attachments, { icon: '📄', isWholePage: true, ...options })
}

export function saveFileToKnowledge(path: string, options: SaveOptions = {}): Promise<IngestResult> {
  return save({ kind: 'file', path }, [], { icon: '📄', ...options })
}

/**
 * Makes a page from a picture and the text in it. If there is hardly any text, tells the user that nothing was saved.
 */
export async function saveImageToKnowledge(pngPath: string): Promise<void> {
  const text = await readPictureText(pngPath)
  if (text.replace(/\s/g, '').length < LEAST_TEXT) {
    notify(
      'Ombrel',
      textIn(resolveUiLanguage(), {
        en: 'No readable text in that screenshot — nothing saved.',
        zh: '这张截图里没有可读的文字，没有保存。',
      }),
    )
    return
  }
  const note = `Captured from a screenshot on ${stampOf(Date.now())}.`
  await saveTextToKnowledge(text, note, [{ path: pngPath, caption: 'Screenshot' }])
}

/** Throws an error if the helper program is missing or fails. */
async function readPictureText(pngPath: string): Promise<string> {
  const helper = findHelperProgram('OmbrelSnapOCR')
  if (!helper) throw new Error('OmbrelSnapOCR helper not found')
  const limits = { timeout: READING_MS, maxBuffer: TEXT_BYTES, killSignal: 'SIGKILL' } as const
  try {
    const { stdout } = await promisify(execFile)(helper, [pngPath], limits)
    return stdout.trim()
  } catch (cause) {
    throw new ErrorForUser(
      { en: 'The text in the picture could not be read.', zh: '没能读出图片里的文字。' },
      { cause },
    )
  }
}

async function save(
  source: IngestSource,
  attachments: IngestAttachment[],
  { wiki, quiet, icon = '', at, ...options }: SaveOptions & Pick<IngestOptions, 'via' | 'isWholePage'>,
): Promise<IngestResult> {
  const target = wiki ?? (await resolveCaptureWiki())
  const page = await ingestDocument(
    { source, wiki: target, attachments },
    {
      ...(options.isWholePage ? { isTitleTyped: true } : { chat: assistChat }),
      ...options,
    },
  )
  if (!quiet)
    confirmInPassing(
      textIn(resolveUiLanguage(), { en: 'Saved to Knowledge', zh: '已存入知识库' }),
      page.title,
      () => sendToMainWindow('palette:openPage', { wiki: page.wiki, relPath: page.relPath }),
    )
  appendTimelineEvent(icon, page.title, at)
  return page
}

/** During a meeting, captures go to the wiki of the meeting. */
async function resolveCaptureWiki(): Promise<string> {
  return (await wikiOfRunningMeeting().catch(() => null)) || captureWiki()
}

async function wikiOfRunningMeeting(): Promise<string | undefined> {
  const session = await getActiveSession()
  return session ? (await getMeeting(session.id))?.wiki : undefined
}
