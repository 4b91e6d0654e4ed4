// Adds documents and texts to Knowledge, and knows which ones are being added. Reading and distilling a document can take minutes,
// in which the user goes on with something else.

import { create } from 'zustand'
import type { IngestResult, IngestSource } from '../../../src/shared/contract/knowledge.ts'
import { BETWEEN_NAMES, textIn } from '../../../src/shared/interface-language.ts'
import { type ChosenDocument, whyNotAdded } from '../../app/chosen-documents.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

/** The names of what is being added. */
export const useAdding = create<{ names: string[] }>(() => ({ names: [] }))

/** Lists `names` as being added for as long as `work` takes. */
export async function whileAdding<Result>(names: string[], work: () => Promise<Result>): Promise<Result> {
  useAdding.setState((adding) => ({ names: [...adding.names, ...names] }))
  try {
    return await work()
  } finally {
    useAdding.setState((adding) => ({ names: withoutEach(adding.names, names) }))
  }
}

export interface Addition {
  name: string
  source: IngestSource
}

export interface Failure extends Addition {
  error: unknown
}

export function fromFile({ name, path }: ChosenDocument): Addition {
  return { name, source: { kind: 'file', path } }
}

/**
 * Makes pages one after the other, and returns the last of them. A failure doesn't stop the others. After each failure, `onFailure`
 * is called with all failures so far.
 */
export function addEach(
  additions: Addition[],
  wiki: string,
  onFailure: (failed: Failure[]) => void,
): Promise<IngestResult | null> {
  const names = additions.map(({ name }) => name)
  return whileAdding(names, async () => {
    let last: IngestResult | null = null
    const failed: Failure[] = []
    for (const addition of additions) {
      try {
        last = await ombrel.wiki.ingest({ source: addition.source, wiki })
      } catch (error) {
        failed.push({ ...addition, error })
        onFailure(failed)
      }
    }
    return last
  })
}

/** Says in one sentence why documents were not added. */
export function whyNoneAdded(failed: Failure[]): string {
  const [{ name, error }, ...others] = failed as [Failure, ...Failure[]]
  if (others.length === 0) return whyNotAdded(name, error)
  const language = languageNow()
  const names = failed.map((one) => one.name).join(BETWEEN_NAMES[language])
  return textIn(language, {
    en: `Couldn't add ${failed.length} documents: ${names}. Add one of them again to see why.`,
    zh: `有 ${failed.length} 份文档没能添加：${names}。单独再添加一次，就能看到原因。`,
  })
}

/** Removes each name once, since two documents can have the same name. */
function withoutEach(all: string[], done: string[]): string[] {
  const left = [...all]
  for (const name of done) left.splice(left.indexOf(name), 1)
  return left
}
