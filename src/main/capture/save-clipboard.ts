// Saves what the user has copied to Knowledge.

import { rmSync } from 'node:fs'
import { desktop } from '../../platform/desktop.ts'
import { stampOf } from '../../shared/dates/day-labels.ts'
import { textIn } from '../../shared/interface-language.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { newPicturePath } from './pictures-folder.ts'
import { saveImageToKnowledge, saveTextToKnowledge } from './save-to-knowledge.ts'

/** Makes a page from the copied text. If only a picture was copied, the page gets the picture and the text in it. */
export function saveClipboard(): Promise<void> {
  return lastingWork('document', save)
}

async function save(): Promise<void> {
  const { text, image } = await desktop.clipboard.read()
  if (text.trim()) {
    await saveTextToKnowledge(text, `Saved from the clipboard on ${stampOf(Date.now())}.`)
  } else if (image) {
    const file = newPicturePath('clip')
    writeFileAtomicSync(file, image)
    // The file isn't needed afterwards: the page has a copy, and if saving fails, the picture is still in the
    // clipboard.
    await saveImageToKnowledge(file).finally(() => rmSync(file, { force: true }))
  } else {
    notify(
      'Ombrel',
      textIn(resolveUiLanguage(), {
        en: 'Clipboard is empty — nothing to save.',
        zh: '剪贴板是空的，没有可保存的内容。',
      }),
    )
  }
}
