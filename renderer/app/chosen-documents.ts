// Documents that the user drops on the window or chooses in the file picker. A page only passes on their paths; the core reads
// them.

import { DOC_FORMATS_LABEL, isDocFile } from '../../src/shared/documents.ts'
import { COLON } from '../../src/shared/interface-language.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { friendlyError } from './error-text.ts'

const MAX_FILE_BYTES = 10 * 1024 * 1024

const TEXTS = {
  en: {
    unsupported: `That file type isn't supported — try ${DOC_FORMATS_LABEL}`,
    tooLarge: 'That file is larger than 10 MB — try a smaller document.',
    noPath: "Couldn't resolve that file's location — try the Browse button.",
    notAdded: (name: string) => `Couldn't add ${name}`,
  },
  zh: {
    unsupported: `不支持这种文件——可以添加 ${DOC_FORMATS_LABEL}`,
    tooLarge: '这个文件超过 10 MB——换个小一点的试试。',
    noPath: '找不到这个文件的位置——试试用「浏览」按钮选择。',
    notAdded: (name: string) => `没能添加 ${name}`,
  },
}

export interface ChosenDocument {
  name: string
  path: string
}

/** Returns the document, or a sentence that tells the user why this file can't be added. */
function chooseDocument(file: File): ChosenDocument | string {
  const texts = TEXTS[languageNow()]
  const because = (reason: string) => file.name + COLON[languageNow()] + reason
  if (!isDocFile(file.name)) return because(texts.unsupported)
  if (file.size > MAX_FILE_BYTES) return because(texts.tooLarge)
  const path = pathOf(file)
  return path ? { name: file.name, path } : because(texts.noPath)
}

function pathOf(file: File): string {
  try {
    return ombrel.wiki.pathForFile(file)
  } catch {
    return ''
  }
}

const LONGEST_WORK_MS = 30

/**
 * Returns the files that can be added, and a sentence for each file that can't. Asking for a path can take a moment, so the window
 * is drawn in between when there are many files.
 */
export async function chooseDocuments(
  files: Iterable<File>,
): Promise<{ documents: ChosenDocument[]; refusals: string[] }> {
  const chosen: (ChosenDocument | string)[] = []
  let begin = performance.now()
  // The browser empties the list of dropped files as soon as the drop has been handled.
  for (const file of [...files]) {
    if (performance.now() - begin > LONGEST_WORK_MS) {
      await new Promise((resolve) => setTimeout(resolve))
      begin = performance.now()
    }
    chosen.push(chooseDocument(file))
  }
  return {
    documents: chosen.filter((one) => typeof one !== 'string'),
    refusals: chosen.filter((one) => typeof one === 'string'),
  }
}

let isPicking = false

/** Shows the file picker and returns the chosen paths. While it is open, a second click opens no second one. */
export async function pickDocuments(title: string): Promise<string[]> {
  if (isPicking) return []
  isPicking = true
  const paths = await ombrel.dialog.pickFiles(title).catch(() => [])
  isPicking = false
  return paths
}

export const nameAt = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** Returns the reason with the name of the document, since several may have been added at once. */
export function whyNotAdded(
  name: string,
  error: unknown,
  fallback = TEXTS[languageNow()].notAdded(name),
): string {
  const reason = friendlyError(error, fallback)
  return reason.includes(name) ? reason : name + COLON[languageNow()] + reason
}
