import type { KnowledgeScope } from '../../../shared/contract/meetings.ts'

/** Where the vectors lie, each under the id of its chunk. */
export interface VectorTable {
  insert(id: bigint, vector: Float32Array): void
  remove(id: bigint): void
  /** Only among the chunks in the scope. */
  nearest(vector: Float32Array, count: number, scope: ScopeValues | null): { id: number; distance: number }[]
}

/** Selects the listed pages, and those that have the wiki and one of the tags. "default" belongs to every wiki. */
export const CHUNKS_IN_SCOPE = `
  select id from chunks
  where (wiki, rel_path) in (select value ->> 0, value ->> 1 from json_each(:pages))
    or (:wiki <> '' or :tags <> '[]')
      and (:wiki = '' or wiki in (:wiki, 'default'))
      and (:tags = '[]' or exists (
        select 1 from json_each(:tags) where instr(',' || lower(tags) || ',', ',' || lower(value) || ',')))`

export type ScopeValues = Record<'wiki' | 'tags' | 'pages', string>

/** Null for a scope that leaves nothing out. */
export function scopeValues({ wiki = '', tags = [], pages = [] }: KnowledgeScope = {}): ScopeValues | null {
  if (!wiki && tags.length === 0 && pages.length === 0) return null
  const places = pages.map((page) => [page.wiki, page.relPath])
  return { wiki, tags: JSON.stringify(tags), pages: JSON.stringify(places) }
}
