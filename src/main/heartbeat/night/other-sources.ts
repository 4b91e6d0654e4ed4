// Collects what the user keeps elsewhere in Ombrel, such as to-dos, reminders and pages, for the curator of the memories. To-dos and
// routines that may repeat a mail are left out: nothing may be learned from a stranger's words.

import { dayOf } from '../../../shared/dates/days.ts'
import { isFromOthers } from '../../../shared/knowledge/page-place.ts'
import { describeSpec } from '../../../shared/tasks/timing-words.ts'
import { todoNow } from '../../../shared/tasks/todo-now.ts'
import { errMsg, excerpt } from '../../../shared/text.ts'
import { ratedReplies } from '../../chat/reply-feedback.ts'
import { readSetting } from '../../foundation/settings.ts'
import { workspaceStatus } from '../../google/workspace-status.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { listEntities } from '../../knowledge/people-and-projects/entities.ts'
import { readSchedules } from '../../tasks/schedules/schedule-store.ts'
import { dueSuffix, listOpenTodos, todoQuotesOthers } from '../../tasks/todos.ts'
import { appleReminders } from './apple-reminders.ts'

const BLOCK_CHARS = 1800
const MOST_LINES = 25
const MOST_ENTITIES = 40
const TITLE_CHARS = 100

interface Source {
  word: string
  heading: string
  read(): string | Promise<string>
}

const SOURCES: Source[] = [
  { word: 'notes', heading: 'OPEN STICKY NOTES', read: openTodos },
  { word: 'routines', heading: 'OMBREL REMINDERS AND ROUTINES', read: routines },
  { word: 'reminders', heading: 'APPLE REMINDERS', read: appleReminders },
  { word: 'pages', heading: 'PEOPLE AND PROJECT PAGES IN KNOWLEDGE', read: entityPages },
  { word: 'pages', heading: 'DOCUMENTS THE USER IMPORTED (titles only)', read: importedDocuments },
  { word: 'settings', heading: 'APP SETTINGS', read: settings },
  { word: 'feedback', heading: 'REPLIES THE USER RATED', read: ratedReplies },
]

/** Where a new memory of the curator may come from. */
export const SOURCE_WORDS = ['dictation', ...SOURCES.map(({ word }) => word)]

export async function sourceCaptures(): Promise<string> {
  const blocks: string[] = []
  for (const { word, heading, read } of SOURCES) {
    try {
      const text = excerpt((await read()).trim(), 0, BLOCK_CHARS)
      if (text) blocks.push(`## ${heading} — source word "${word}"\n${text}`)
    } catch (error) {
      console.warn(`[memory-gardener] left out ${heading}: ${errMsg(error)}`)
    }
  }
  return blocks.join('\n\n')
}

function openTodos(): string {
  const open = listOpenTodos().filter((todo) => todo.meetingId !== undefined || !todoQuotesOthers(todo))
  return linesOf(open.slice(0, MOST_LINES).map((todo) => `${todoNow(todo)}${dueSuffix(todo)}`))
}

function routines(): string {
  const enabled = readSchedules().filter((task) => task.enabled && !task.quotesOthers)
  return linesOf(enabled.slice(0, MOST_LINES).map(({ title, spec }) => `${title} — ${describeSpec(spec)}`))
}

async function entityPages(): Promise<string> {
  const entities = (await listEntities()).slice(0, MOST_ENTITIES)
  return linesOf(
    entities.map(({ kind, name, aliases }) => {
      const others = aliases.slice(0, 3).join(', ')
      return `${kind}: ${name}${others && ` (also: ${others})`}`
    }),
  )
}

async function importedDocuments(): Promise<string> {
  const documents = (await listWikiPages())
    .filter((page) => page.section === 'raw/doc' && !isFromOthers(page))
    .sort((one, other) => other.mtime - one.mtime)
  return linesOf(
    documents
      .slice(0, MOST_LINES)
      .map(({ title, mtime }) => `${excerpt(title, 0, TITLE_CHARS)} (${dayOf(mtime)})`),
  )
}

function settings(): string {
  const language = readSetting('uiLanguage')
  const meetingLanguage = readSetting('defaultLanguage')
  const { selfName } = readSetting('whoIsSpeaking')
  return linesOf([
    ...googleAccount(),
    ...(selfName ? [`name used in meetings: ${selfName}`] : []),
    ...(meetingLanguage ? [`usual meeting language: ${meetingLanguage}`] : []),
    ...(language === 'auto' ? [] : [`interface language: ${language}`]),
    `time zone: ${Intl.DateTimeFormat().resolvedOptions().timeZone}`,
  ])
}

/** The other settings are told even when the state of the Google connection can't be read. */
function googleAccount(): string[] {
  try {
    const { signedIn, email, services } = workspaceStatus()
    return signedIn && email ? [`Google account: ${email} (${services.join(', ') || 'no services'})`] : []
  } catch {
    return []
  }
}

const linesOf = (lines: string[]) => lines.map((line) => `- ${line}`).join('\n')
