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

/** Who the user is and knows, and what they asked for: tidying never ends these, nor makes them something else. */
export const PROTECTED_MEMORY_TYPES: readonly MemoryType[] = ['user', 'preference', 'instruction', 'person']

export const MEMORY_TOPICS = ['work', 'people', 'life', 'family', 'health', 'money', 'ombrel'] as const
export type MemoryTopic = (typeof MEMORY_TOPICS)[number]

export const PROJECT_STATES = ['active', 'paused', 'done'] as const
export type ProjectState = (typeof PROJECT_STATES)[number]

export interface MemoryEntry {
  /** Lower-case words joined by hyphens; the name of its file. */
  name: string
  description: string
  type: MemoryType
  updatedAt: number
  /** Where it came from, such as "chat" or "meeting: Q3 pricing · 2026-09-25". */
  source?: string
  /** YYYY-MM-DD, after which it is put aside. */
  expires?: string
  aliases?: string[]
  /** Written by itself and not yet confirmed. */
  status?: 'provisional'
  state?: ProjectState
  topic?: MemoryTopic
  people?: string[]
  sensitive?: true
  body: string
}

export interface MemoryMeta extends Omit<MemoryEntry, 'body'> {
  /** How often it was said, when more than once. */
  evidence?: number
}

/** What became of something to remember: a new memory, a change of one that said nearly the same, or nothing new. */
export interface SavedMemory extends MemoryEntry {
  action: 'add' | 'update' | 'noop'
}

/** A memory as its file was, so that it can be brought back. */
export interface MemoryVersion {
  name: string
  page: string
  updatedAt: number
  /** The text that took its place; absent when it was deleted. */
  successor?: string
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
  /** How many memories it was made of. */
  memories: number
}

export interface AboutItem {
  text: string
  /** The memories behind it; a reader opens the first. */
  names: string[]
  /** Where they came from, in the language of the page. */
  from: string[]
  date: string
  /** In how many ways it is known, when more than one. */
  confirmed?: number
}

export interface MemoryRequests {
  'bot:memories': () => MemoryMeta[]
  'bot:memoryRead': (name: string) => MemoryEntry | null
  /** Null when there was none. */
  'bot:memoryDelete': (name: string) => MemoryVersion | null
  'bot:memoryRestore': (version: MemoryVersion) => void
  'bot:memoryProfile': () => { text: string; updatedAt: number } | null
  'bot:memoryRemember': (text: string) => SavedMemory
  /** `corrected` is the text that the user had before them: what has come to it since stays. Null when the memory is gone. */
  'bot:memoryUpdateBody': (name: string, body: string, corrected: string) => CorrectedMemory | null
  'bot:about': () => AboutPage | null
  'bot:aboutRefresh': () => AboutPage | null
}

export interface MemoryEvents {
  'bot:memoriesChanged': []
  /** The first memory that an answer left behind. */
  'bot:memorySaved': [saved: { description: string }]
}
