// Chats with other AI applications, which can be added to Knowledge.

import type { IngestResult } from './wiki.ts'

/** A conversation with another AI application that can become a page. */
export interface AiSessionRow {
  id: string
  tool: 'claude-code' | 'claude-desktop'
  project: string
  title: string
  preview: string
  mtime: number
  sizeKb: number
}

export interface AiRequests {
  'ai:sessions': () => AiSessionRow[]
  'ai:pickExport': () => AiSessionRow[]
  'ai:importSession': (id: string) => IngestResult
}
