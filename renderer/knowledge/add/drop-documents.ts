import { DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { chooseDocuments } from '../../app/chosen-documents.ts'
import { showActionToast } from '../../app/toast.tsx'
import { languageNow } from '../../ui/language.ts'
import { addEach, fromFile, whyNoneAdded } from './adding.ts'
import { rememberPlace } from './show-added.ts'

const TEXTS = {
  en: {
    skipped: (count: number) => `Skipped ${count} — documents up to 10 MB only (${DOC_FORMATS_LABEL}).`,
    onlyDocuments: `Documents up to 10 MB only (${DOC_FORMATS_LABEL}).`,
  },
  zh: {
    skipped: (count: number) => `跳过了 ${count} 个文件——只能添加 10 MB 以内的文档（${DOC_FORMATS_LABEL}）。`,
    onlyDocuments: `只能添加 10 MB 以内的文档（${DOC_FORMATS_LABEL}）。`,
  },
}

/** Adds dropped documents one after the other, and opens the last of them. */
export async function dropDocuments(files: Iterable<File>, wiki: string): Promise<void> {
  const { documents, refusals } = chooseDocuments(files)
  const skipped = refusals.length
  const texts = TEXTS[languageNow()]
  if (skipped > 0 && documents.length > 0) {
    showActionToast(texts.skipped(skipped))
  } else if (skipped > 0) {
    showActionToast(texts.onlyDocuments, 'error')
  }

  const showAdded = rememberPlace()
  // Each new toast replaces the last one, so each of them names all documents that have failed.
  const last = await addEach(documents.map(fromFile), wiki, (failed) =>
    showActionToast(whyNoneAdded(failed), 'error'),
  )
  if (last) await showAdded(last)
}
