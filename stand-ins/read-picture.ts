// Reads the English and Chinese text of the picture whose path it is given.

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
// It takes each Chinese character for a word.
console.log(data.text.replace(new RegExp(`(?<=${CHINESE}) (?=${CHINESE})`, 'gu'), ''))

async function openReader() {
  // The reader wants all languages in one folder, and each comes in a package of its own. The folder goes before the
  // reading begins: whoever has no patience for that ends this program without warning.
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
