// The field in which the user types something that Ombrel should remember. The text is kept when the drawer or the window closes.

import { create } from 'zustand'
import type { SavedMemory } from '../../../src/shared/contract/bot-memory.ts'
import { keepTyped } from '../../app/account-drafts.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

export const useSentence = create(() => ({ text: '', isSaving: false }))
// Leaves out `isSaving`: brought back as true, it would lock the field with no save running to
// release it.
keepTyped('ombrel.memory.sentence', useSentence, ({ text }) => (text ? { text } : null))

const TEXTS = {
  en: {
    add: 'Remembered: ',
    update: 'Updated: ',
    noop: 'Already remembered',
    failed: "Couldn't save that, try again",
  },
  zh: { add: '已记住：', update: '已更新：', noop: '这个我已经记得了', failed: '没记住，再试一次' },
}

export async function rememberSentence(): Promise<void> {
  const { text, isSaving } = useSentence.getState()
  // Stops a second Enter from storing the same sentence twice.
  if (!text.trim() || isSaving) return
  useSentence.setState({ isSaving: true })
  try {
    showActionToast(resultText(await ombrel.bot.memoryRemember(text.trim())))
    // Cleared only after success, so a failed sentence stays for another try.
    useSentence.setState({ text: '' })
  } catch {
    showActionToast(TEXTS[languageNow()].failed, 'error')
  }
  // Reached after success and failure alike, because the catch doesn't throw again.
  useSentence.setState({ isSaving: false })
}

/**
 * An update described as "Green tea" reads "Updated: Green tea"; without a description the name is
 * used. For `noop` the text is complete by itself.
 */
function resultText({ action, description, name }: SavedMemory): string {
  const said = TEXTS[languageNow()][action]
  return action === 'noop' ? said : said + (description || name)
}
