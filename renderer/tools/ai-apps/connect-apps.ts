// The AI applications on this machine, as the core last listed them, and what the user does with them.

import { create } from 'zustand'
import type { WiredApp } from '../../../src/shared/contract/agents.ts'
import type { Texts } from '../../../src/shared/interface-language.ts'
import { tryCopy } from '../../app/copy-text.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

type Action = 'connect' | 'disconnect'

interface Note {
  isError: boolean
  text: string
}

interface Apps {
  /** Null until the core has answered for the first time. */
  apps: WiredApp[] | null
  hasFailed: boolean
  /** What is being done with an application, by its id. */
  busy: Record<string, Action | undefined>
  /** What came of the last change, by the application's id. */
  notes: Record<string, Note | undefined>
}

export const useApps = create<Apps>(() => ({ apps: null, hasFailed: false, busy: {}, notes: {} }))

const NOT_CHANGED = {
  en: 'Something got in the way. Try again in a moment.',
  zh: '出了点问题，过一会儿再试。',
}

const begin = newestOnly()

export async function loadApps(): Promise<void> {
  const isNewest = begin()
  const apps = await ombrel.agents.list().catch(() => null)
  if (isNewest()) useApps.setState(apps ? { apps: inOrder(apps), hasFailed: false } : { hasFailed: true })
}

/** Forgets what came of earlier changes, since it no longer helps. */
export function clearNotes(): void {
  useApps.setState({ notes: {} })
}

/** Returns what came of it; undefined if there is nothing to say. */
export async function changeApp({ id, name }: WiredApp, action: Action): Promise<Note | undefined> {
  if (useApps.getState().busy[id]) return undefined
  useApps.setState(({ busy, notes }) => ({
    busy: { ...busy, [id]: action },
    notes: { ...notes, [id]: undefined },
  }))
  const note = await ombrel.agents[action](name).then(
    (result) => {
      if (!result.ok) return { isError: true, text: result.error }
      return result.hint ? { isError: false, text: result.hint } : undefined
    },
    () => ({ isError: true, text: NOT_CHANGED[languageNow()] }),
  )
  // The state of the application changes together with the buttons, so nothing jumps.
  await loadApps()
  useApps.setState(({ busy, notes }) => ({
    busy: { ...busy, [id]: undefined },
    notes: { ...notes, [id]: note },
  }))
  return note
}

/** The recommended application comes first, then those that are connected, then those that are installed. */
function inOrder(apps: WiredApp[]): WiredApp[] {
  const rank = ({ recommended, connected, installed }: WiredApp) =>
    (recommended ? 0 : 4) + (connected ? 0 : installed ? 1 : 2)
  return apps.toSorted((a, b) => rank(a) - rank(b))
}

export function pickConnected(apps: WiredApp[]): WiredApp | undefined {
  const connected = apps.filter((app) => app.connected)
  return connected.find((app) => app.recommended) ?? connected[0]
}

/** Copies a prompt and opens the application in which it is to be used. `said` is what to tell the user. */
export async function handOver(
  { id, name }: WiredApp,
  prompt: string,
): Promise<{ isCopied: boolean; said: string }> {
  const isCopied = await tryCopy(prompt)
  const opened = await ombrel.assist.openAgent(id).catch(() => 'none' as const)
  return { isCopied, said: (isCopied ? COPIED : NOT_COPIED)[languageNow()][opened](name) }
}

type Sentences = Record<'opened' | 'cli' | 'none', (name: string) => string>

const COPIED: Texts<Sentences> = {
  en: {
    opened: (name) => `${name} ready — starter prompt copied.`,
    cli: (name) => `Starter prompt copied — paste it into a new ${name} session.`,
    none: (name) => `Starter prompt copied — open ${name} and paste it there.`,
  },
  zh: {
    opened: (name) => `${name} 已打开，开场提示词已复制。`,
    cli: (name) => `开场提示词已复制，粘贴到新的 ${name} 会话里。`,
    none: (name) => `开场提示词已复制，打开 ${name} 粘贴进去。`,
  },
}
const NOT_COPIED: Texts<Sentences> = {
  en: {
    opened: (name) => `${name} opened — couldn't copy the prompt.`,
    cli: () => "Couldn't copy the prompt — try again.",
    none: () => "Couldn't copy the prompt — try again.",
  },
  zh: {
    opened: (name) => `${name} 已打开，但提示词没复制上。`,
    cli: () => '提示词没复制上，再试一次。',
    none: () => '提示词没复制上，再试一次。',
  },
}
