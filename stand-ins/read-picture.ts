// Prints the English and Chinese text in a picture. Its path is the first argument.

import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createWorker } from 'tesseract.js'

const LANGUAGES = ['eng', 'chi_sim']
const CHINESE = '[\\p{Script=Han}，。：；、！？]'
const { resolve } = createRequire(import.meta.url)

const reader = await openReader()
const { data } = await reader.recognize(process.argv[2]!)
await reader.terminate()
// The text recognition takes each Chinese character for a word, so the spaces between them are removed.
console.log(data.text.replace(new RegExp(`(?<=${CHINESE}) (?=${CHINESE})`, 'gu'), ''))

async function openReader() {
  // The library needs the data of all languages in one folder, but each language has its own package. The folder is deleted
  // before the reading begins, since this program may be killed while it reads.
  const langPath = mkdtempSync(join(tmpdir(), 'read-picture-'))
  try {
    for (const language of LANGUAGES) {
      const file = `${language}.traineddata.gz`
      symlinkSync(resolve(`@tesseract.js-data/${language}/4.0.0_best_int/${file}`), join(langPath, file))
    }
    return await createWorker(LANGUAGES, undefined, { langPath, cacheMethod: 'none' })
  } finally {
    rmSync(langPath, { recursive: true })
  }
}
