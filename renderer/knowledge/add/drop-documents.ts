import type { IngestResult } from '../../../src/shared/contract/knowledge.ts'
import { DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { chooseDocuments, whyNotAdded } from '../../app/chosen-documents.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { whileAdding } from './adding.ts'
import { rememberPlace } from './show-added.ts'

/** Adds what was dropped on the list, one document after the other, and opens the last of them. */
export async function dropDocuments(files: Iterable<File>, wiki: string): Promise<void> {
  const { documents, skipped } = chooseDocuments(files)
  if (skipped > 0 && documents.length > 0) {
    showActionToast(`Skipped ${skipped} — documents up to 10 MB only (${DOC_FORMATS_LABEL}).`)
  } else if (skipped > 0) {
    showActionToast(`Documents up to 10 MB only (${DOC_FORMATS_LABEL}).`, 'error')
  }

  const showAdded = rememberPlace()
  let last: IngestResult | null = null
  const failed: string[] = []
  const names = documents.map(({ name }) => name)
  await whileAdding(names, async () => {
    for (const { name, path } of documents) {
      try {
        last = await ombrel.wiki.ingest({ source: { kind: 'file', path }, wiki })
      } catch (error) {
        failed.push(name)
        showActionToast(failed.length > 1 ? allOf(failed) : whyNotAdded(name, error), 'error')
      }
    }
  })
  if (last) await showAdded(last)
}

/** A toast takes the place of the one before it. */
function allOf(failed: string[]): string {
  return `Couldn't add ${failed.length} documents: ${failed.join(', ')}. Drop one of them again to see why.`
}
