// Measures how good the search is, for developers. They write questions into a file, each with the pages that should be found.

import { existsSync } from 'node:fs'
import type { RetrievalReport, WikiSearchHit } from '../../shared/contract/wiki.ts'
import { pageKey } from '../../shared/knowledge/page-place.ts'
import { filledTexts, list, onlyText, record } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readJson } from '../foundation/read-text.ts'
import { searchWikiPages } from './wiki-search.ts'

interface GoldenCase {
  query: string
  expect: string[]
}

const TEMPLATE = {
  _readme:
    'Each case: a query you would really type, and expect = pages that SHOULD come back. An expect entry matches by exact "<wiki>/<relPath>" or by title substring. Aim for 30-50 cases covering meetings, docs, journal, zh and en.',
  cases: [
    {
      query: 'REPLACE ME — a real question about your notes',
      expect: ['REPLACE — expected page title fragment'],
    },
  ],
}

export async function evalRetrieval(): Promise<RetrievalReport> {
  const path = dataPath('eval', 'retrieval-golden.json')
  if (!existsSync(path)) {
    writeJsonAtomicSync(path, TEMPLATE)
    return unscored(`No golden set yet — template created at ${path}. Fill it in and re-run.`)
  }
  const golden = readJson(path)
  if (golden === null) return unscored(`${path} is not valid JSON.`)
  const cases = usableCases(golden)
  if (cases.length === 0) return unscored(`No usable cases in ${path}.`)

  let [within4, within8] = [0, 0]
  const misses: RetrievalReport['misses'] = []
  for (const { query, expect } of cases) {
    const hits = await searchWikiPages(query)
    const place = hits.findIndex((hit) => expect.some((expected) => isMeant(hit, expected)))
    if (place >= 0 && place < 4) within4++
    if (place >= 0 && place < 8) within8++
    else misses.push({ query, got: hits.slice(0, 4).map(({ title }) => title) })
  }
  const share = (count: number) => Math.round((count / cases.length) * 100) / 100
  const report = { total: cases.length, 'recall@4': share(within4), 'recall@8': share(within8), misses }
  console.log('[eval-retrieval]', JSON.stringify(report, null, 2))
  return report
}

function unscored(error: string): RetrievalReport {
  return { total: 0, 'recall@4': 0, 'recall@8': 0, misses: [], error }
}

function usableCases(golden: unknown): GoldenCase[] {
  return list(record(golden).cases).flatMap((written) => {
    const { query, expect } = record(written)
    const question = onlyText(query)
    const isUsable = question !== undefined && !question.startsWith('REPLACE') && Array.isArray(expect)
    return isUsable ? { query: question, expect: filledTexts(expect) } : []
  })
}

function isMeant(hit: WikiSearchHit, expected: string): boolean {
  return expected === pageKey(hit) || hit.title.toLowerCase().includes(expected.toLowerCase())
}
