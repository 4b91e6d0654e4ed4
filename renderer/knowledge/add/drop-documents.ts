import { DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { chooseDocuments } from '../../app/chosen-documents.ts'
import { showActionToast } from '../../app/toast.tsx'
import { addEach, fromFile, whyNoneAdded } from './adding.ts'
import { rememberPlace } from './show-added.ts'

/** Adds dropped documents one after the other, and opens the last of them. */
export async function dropDocuments(files: Iterable<File>, wiki: string): Promise<void> {
  const { documents, refusals } = chooseDocuments(files)
  const skipped = refusals.length
  if (skipped > 0 && documents.length > 0) {
    showActionToast(`Skipped ${skipped} — documents up to 10 MB only (${DOC_FORMATS_LABEL}).`)
  } else if (skipped > 0) {
    showActionToast(`Documents up to 10 MB only (${DOC_FORMATS_LABEL}).`, 'error')
  }

  const showAdded = rememberPlace()
  // Each new toast replaces the last one, so each of them names all documents that have failed.
  const last = await addEach(documents.map(fromFile), wiki, (failed) =>
    showActionToast(whyNoneAdded(failed), 'error'),
  )
  if (last) await showAdded(last)
}
