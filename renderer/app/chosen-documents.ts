// Documents that the user drops on the window or chooses in the file picker. A page only passes on their paths; the core reads
// them.

import { DOC_FORMATS_LABEL, isDocFile } from '../../src/shared/documents.ts'
import { BETWEEN_NAMES, COLON } from '../../src/shared/interface-language.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { friendlyError } from './error-text.ts'

const MAX_FILE_BYTES = 10 * 1024 * 1024

/** How many files are named that are refused for the same reason. */
const NAMED = 3

const TEXTS = {
  en: {
    unsupported: `That file type isn't supported — try ${DOC_FORMATS_LABEL}`,
    tooLarge: 'That file is larger than 10 MB — try a smaller document.',
    noPath: "Couldn't resolve that file's location — try the Browse button.",
    notAdded: (name: string) => `Couldn't add ${name}`,
    andMore: (names: string, count: number) => `${names} and ${count} more`,
  },
  zh: {
    unsupported: `不支持这种文件——可以添加 ${DOC_FORMATS_LABEL}`,
    tooLarge: '这个文件超过 10 MB——换个小一点的试试。',
    noPath: '找不到这个文件的位置——试试用「浏览」按钮选择。',
    notAdded: (name: string) => `没能添加 ${name}`,
    andMore: (names: string, count: number) => `${names} 等 ${count + NAMED} 个文件`,
  },
}

export interface ChosenDocument {
  name: string
  path: string
}

interface RefusedFile {
  name: string
  reason: string
}

function chooseDocument(file: File): ChosenDocument | RefusedFile {
  const { name } = file
  const texts = TEXTS[languageNow()]
  if (!isDocFile(name)) return { name, reason: texts.unsupported }
  if (file.size > MAX_FILE_BYTES) return { name, reason: texts.tooLarge }
  const path = pathOf(file)
  return path ? { name, path } : { name, reason: texts.noPath }
}

/** Returns a sentence for each reason: a folder of notes can have hundreds of pictures. */
function sentencesFor(refused: RefusedFile[]): string[] {
  const language = languageNow()
  return [...Map.groupBy(refused, ({ reason }) => reason)].map(([reason, files]) => {
    const names = files.slice(0, NAMED).map(({ name }) => name)
    const listed = names.join(BETWEEN_NAMES[language])
    const more = files.length - names.length
    return (more > 0 ? TEXTS[language].andMore(listed, more) : listed) + COLON[language] + reason
  })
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
 * Returns the files that can be added, how many can't, and why. Asking for a path can take a moment, so the window is drawn in
 * between when there are many files.
 */
export async function chooseDocuments(
  files: Iterable<File>,
): Promise<{ documents: ChosenDocument[]; refused: number; refusals: string[] }> {
  const documents: ChosenDocument[] = []
  const refused: RefusedFile[] = []
  let begin = performance.now()
  // The browser empties the list of dropped files as soon as the drop has been handled.
  for (const file of [...files]) {
    if (performance.now() - begin > LONGEST_WORK_MS) {
      await new Promise((resolve) => setTimeout(resolve))
      begin = performance.now()
    }
    const chosen = chooseDocument(file)
    if ('path' in chosen) documents.push(chosen)
    else refused.push(chosen)
  }
  return { documents, refused: refused.length, refusals: sentencesFor(refused) }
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
