// Documents that the user drops on a page or picks in it, with their place on this machine: the core reads them there.

import { DOC_FORMATS_LABEL, isDocFile } from '../../src/shared/documents.ts'
import { ombrel } from '../ombrel.ts'
import { friendlyError } from './error-text.ts'

const MAX_FILE_BYTES = 10 * 1024 * 1024

export interface ChosenDocument {
  name: string
  path: string
}

/** The document, or a sentence about why it can't be one. */
function chooseDocument(file: File): ChosenDocument | string {
  if (!isDocFile(file.name)) return `That file type isn't supported — try ${DOC_FORMATS_LABEL}`
  if (file.size > MAX_FILE_BYTES) return 'That file is larger than 10 MB — try a smaller document.'
  const path = pathOf(file)
  return path ? { name: file.name, path } : "Couldn't resolve that file's location — try the Browse button."
}

function pathOf(file: File): string {
  try {
    return ombrel.wiki.pathForFile(file)
  } catch {
    return ''
  }
}

/** Those that are documents, and a sentence for each of the others. */
export function chooseDocuments(files: Iterable<File>): { documents: ChosenDocument[]; refusals: string[] } {
  const chosen = Array.from(files, chooseDocument)
  return {
    documents: chosen.filter((one) => typeof one !== 'string'),
    refusals: chosen.filter((one) => typeof one === 'string'),
  }
}

let isPicking = false

/** The paths that the user picks. A second click opens no second picker. */
export async function pickDocuments(title: string): Promise<string[]> {
  if (isPicking) return []
  isPicking = true
  const paths = await ombrel.dialog.pickFiles(title).catch(() => [])
  isPicking = false
  return paths
}

export const nameAt = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** Of several documents one may have failed, and not every reason says which. */
export function whyNotAdded(name: string, error: unknown, fallback = `Couldn't add ${name}`): string {
  const reason = friendlyError(error, fallback)
  return reason.includes(name) ? reason : `${name}: ${reason}`
}
