import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { showActionToast } from './toast.tsx'

export const COPY_TEXTS = {
  en: { copy: 'Copy', copied: 'Copied', notCopied: "Couldn't copy" },
  zh: { copy: '复制', copied: '已复制', notCopied: '没复制上' },
}

/** Copies a text to the clipboard, and returns whether that has worked. */
export async function tryCopy(text: string): Promise<boolean> {
  try {
    await ombrel.clipboard.write(text)
    return true
  } catch {
    return false
  }
}

/** Copies a text, and says so in a toast of the main window. A button that only copies is a `CopyButton`. */
export async function copyText(text: string, said?: string): Promise<void> {
  const { copied, notCopied } = COPY_TEXTS[languageNow()]
  if (await tryCopy(text)) showActionToast(said ?? copied)
  else showActionToast(notCopied, 'error')
}
