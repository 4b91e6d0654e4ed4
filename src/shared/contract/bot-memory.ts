// What Ombrel remembers about the user.

import type { InterfaceLanguage } from '../interface-language.ts'

export const MEMORY_TYPES = [
  'user',
  'preference',
  'instruction',
  'person',
  'org',
  'project',
  'decision',
  'routine',
  'commitment',
  'event',
  'lesson',
  'fact',
] as const
export type MemoryType = (typeof MEMORY_TYPES)[number]

/**
 * Memories of who the user is, whom they know and what they asked for. The automatic tidying never removes them or changes their
 * type.
 */
export const PROTECTED_MEMORY_TYPES: readonly MemoryType[] = ['user', 'preference', 'instruction', 'person']

export const MEMORY_TOPICS = ['work', 'people', 'life', 'family', 'health', 'money', 'ombrel'] as const
export type MemoryTopic = (typeof MEMORY_TOPICS)[number]

export const PROJECT_STATES = ['active', 'paused', 'done'] as const
export type ProjectState = (typeof PROJECT_STATES)[number]

export interface MemoryEntry {
  /** Lower-case words joined by hyphens. The memory's file has this name. */
  name: string
  description: string
  type: MemoryType
  updatedAt: number
  /** Where the memory came from, such as "chat" or "meeting: Q3 pricing · 2026-09-25". */
  source?: string
  /** The last day (YYYY-MM-DD) of the memory. Afterwards it is put aside. */
  expires?: string
  aliases?: string[]
  /** Ombrel has learned this by itself, and nothing has confirmed it yet. */
  status?: 'provisional'
  state?: ProjectState
  topic?: MemoryTopic
  people?: string[]
  sensitive?: true
  /** Whether it may repeat what is in the user's mail. Callers ask `mayQuoteMail`, since older memories don't say. */
  quotesMail?: boolean
  body: string
}

export interface MemoryMeta extends Omit<MemoryEntry, 'body'> {
  /** How often this was said, if more than once. */
  evidence?: number
}

/** The memory that holds what was to be remembered: a new one, or one that said nearly the same and was changed or left alone. */
export interface SavedMemory extends MemoryEntry {
  action: 'add' | 'update' | 'noop'
  /** How it was before, if it was changed. */
  before?: MemoryEntry
}

/** An earlier version of a memory's file, with which the memory can be restored. */
export interface MemoryVersion {
  name: string
  page: string
  updatedAt: number
  /** The text that replaced this version; absent if the memory was deleted. */
  successor?: string
}

/** A memory that was deleted when Ombrel tidied up at night. */
export interface TidiedMemory extends MemoryVersion {
  description: string
}

export interface CorrectedMemory extends MemoryEntry {
  before: MemoryVersion
}

export const ABOUT_SECTIONS = ['basics', 'work', 'people', 'life', 'style', 'ombrel'] as const

export interface AboutPage {
  updatedAt: number
  language: InterfaceLanguage
  intro: string
  sections: { key: (typeof ABOUT_SECTIONS)[number]; items: AboutItem[] }[]
  /** How many memories the page is based on. */
  memories: number
}

export interface AboutItem {
  text: string
  /** The names of the memories that the text is based on. A click opens the first. */
  names: string[]
  /** Where these memories came from, in the language of the page. */
  from: string[]
  date: string
  /** How often this was said or confirmed, if more than once. */
  confirmed?: number
}

export interface BotMemoryRequests {
  'bot:memories': () => MemoryMeta[]
  'bot:memoryRead': (name: string) => MemoryEntry | null
  /** Returns the deleted memory, or null if there was none. */
  'bot:memoryDelete': (name: string) => MemoryVersion | null
  'bot:memoriesTidied': () => TidiedMemory[]
  'bot:memoryRestore': (version: MemoryVersion) => void
  'bot:memoryProfile': () => { text: string; updatedAt: number } | null
  'bot:memoryRemember': (text: string) => SavedMemory
  /** `corrected` is the text that the user saw: what was added to the memory since then stays. Null if the memory is gone. */
  'bot:memoryUpdateBody': (name: string, body: string, corrected: string) => CorrectedMemory | null
  'bot:about': () => AboutPage | null
  'bot:aboutRefresh': () => AboutPage | null
}

export interface BotMemoryEvents {
  'bot:memoriesChanged': []
  /** An answer has saved something to memory. If it has saved several things, this is the first. */
  'bot:memorySaved': [saved: { description: string }]
}
