// Adds documents and texts to Knowledge, and knows which ones are being added. Reading and distilling a document can take minutes,
// in which the user goes on with something else.

import { create } from 'zustand'
import type { IngestResult, IngestSource } from '../../../src/shared/contract/wiki.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import type { ChosenDocument } from '../../app/chosen-documents.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

interface Adding {
  /** The names of what is being added. */
  names: string[]
  /** How many of them are done. */
  done: number
  /** Why documents were not added, a sentence for each. They stay until the user has closed them. */
  refusals: string[]
}

export const useAdding = create<Adding>(() => ({ names: [], done: 0, refusals: [] }))

export function tellRefusals(refusals: string[]): void {
  if (refusals.length > 0) useAdding.setState((adding) => ({ refusals: [...adding.refusals, ...refusals] }))
}

/** Says how many documents were refused, unless the user is in Knowledge, where the reasons stand below the list of pages. */
export function tellNotAdded(refused: number, count: number): void {
  if (useApp.getState().view === 'wiki') return
  const notAdded = {
    en: `Not added to Knowledge: ${refused} of ${count}. Knowledge says why.`,
    zh: `有 ${refused} 个文件没能加入知识库，原因写在知识库里。`,
  }
  showActionToast(textIn(languageNow(), notAdded), 'warning')
}

/** Counts one of the names as done. `whileAdding` removes them all together. */
export const countDone = () => useAdding.setState(({ done }) => ({ done: done + 1 }))

/** Lists `names` as being added for as long as `work` takes. */
export async function whileAdding<Result>(names: string[], work: () => Promise<Result>): Promise<Result> {
  useAdding.setState((adding) => ({ names: [...adding.names, ...names] }))
  try {
    return await work()
  } finally {
    useAdding.setState((adding) => {
      const left = withoutEach(adding.names, names)
      return { names: left, done: left.length === 0 ? 0 : Math.max(0, adding.done - names.length) }
    })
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
 * Makes pages one after the other, and returns the last of them. A failure doesn't stop the others, and `onFailure` is told of it
 * at once.
 */
export function addEach(
  additions: Addition[],
  wiki: string,
  onFailure: (failed: Failure) => void,
): Promise<IngestResult | null> {
  const names = additions.map(({ name }) => name)
  return whileAdding(names, async () => {
    let last: IngestResult | null = null
    for (const addition of additions) {
      try {
        last = await ombrel.wiki.ingest({ source: addition.source, wiki })
      } catch (error) {
        onFailure({ ...addition, error })
      }
      countDone()
    }
    return last
  })
}

/** Removes each name once, since two documents can have the same name. */
function withoutEach(all: string[], done: string[]): string[] {
  const left = [...all]
  for (const name of done) left.splice(left.indexOf(name), 1)
  return left
}
