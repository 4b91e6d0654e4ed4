import { textIn } from '../../../src/shared/interface-language.ts'
import { chooseDocuments, whyNotAdded } from '../../app/chosen-documents.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { languageNow } from '../../ui/language.ts'
import { addEach, fromFile, tellRefusals } from './adding.ts'
import { rememberPlace } from './show-added.ts'

/** Adds dropped documents one after the other, and opens the last of them. */
export async function dropDocuments(files: Iterable<File>, wiki: string): Promise<void> {
  const showAdded = rememberPlace()
  const chosen = await chooseDocuments(files)
  const { documents } = chosen
  const count = documents.length + chosen.refused
  tellRefusals(chosen.refusals)
  let { refused } = chosen
  const last = await addEach(documents.map(fromFile), wiki, ({ name, error }) => {
    refused++
    tellRefusals([whyNotAdded(name, error)])
  })
  if (last) await showAdded(last)
  // The reasons stand in Knowledge, below the list of pages.
  if (refused > 0 && useApp.getState().view !== 'wiki') {
    const notAdded = {
      en: `Not added to Knowledge: ${refused} of ${count}. Knowledge says why.`,
      zh: `有 ${refused} 个文件没能加入知识库，原因写在知识库里。`,
    }
    showActionToast(textIn(languageNow(), notAdded), 'warning')
  }
}
