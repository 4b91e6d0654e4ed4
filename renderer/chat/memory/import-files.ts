// Adds files about the user, such as a CV, to Knowledge. A new memory for each tells the assistant where to find it.

import type { IngestResult } from '../../../src/shared/contract/wiki.ts'
import { COMMON_WIKI } from '../../../src/shared/knowledge/page-place.ts'
import { nameAt, pickDocuments, whyNotAdded } from '../../app/chosen-documents.ts'
import { showActionToast } from '../../app/toast.tsx'
import { countDone, whileAdding } from '../../knowledge/add/adding.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

/** The label of the buttons that call `importFiles`. */
export const IMPORT = { en: 'Add files about you', zh: '导入关于你的文件' }

const TEXTS = {
  en: {
    added: (count: number) => `${count} added to Knowledge — Ombrel reads them when it answers`,
    failed: (name: string) => `Couldn't add ${name}.`,
    stop: '. ',
    isThere: ({ title, relPath }: IngestResult) =>
      `I imported a document about myself, "${title}", now in Knowledge at ${relPath}; consult it for questions about me.`,
  },
  zh: {
    added: (count: number) => `已导入 ${count} 份到知识库，Ombrel 回答时会参考`,
    failed: (name: string) => `导入不了 ${name}。`,
    stop: '。',
    isThere: ({ title, relPath }: IngestResult) =>
      `我导入了一份关于我自己的文件《${title}》，已存在知识库（${relPath}），回答关于我的问题时可以查它。`,
  },
}

interface Failure {
  name: string
  error: unknown
}

export async function importFiles(): Promise<void> {
  const paths = await pickDocuments(IMPORT[languageNow()])
  if (paths.length === 0) return
  const failures: Failure[] = []
  await whileAdding(paths.map(nameAt), async () => {
    for (const path of paths) {
      await importFile(path).catch((error) => failures.push({ name: nameAt(path), error }))
      countDone()
    }
  })
  tell(paths.length - failures.length, failures)
}

async function importFile(path: string): Promise<void> {
  const page = await ombrel.wiki.ingest({ source: { kind: 'file', path }, wiki: COMMON_WIKI })
  // Without the memory, searches still find the page, so a failure here is ignored.
  await ombrel.bot.memoryRemember(TEXTS[languageNow()].isThere(page)).catch(() => {})
}

/** Reports the result in a single toast, because a second one would replace the first. */
function tell(added: number, failures: Failure[]): void {
  const texts = TEXTS[languageNow()]
  if (failures.length === 0) {
    showActionToast(texts.added(added))
    return
  }
  const why = failures.map(({ name, error }) => whyNotAdded(name, error, texts.failed(name))).join(' ')
  showActionToast(added > 0 ? texts.added(added) + texts.stop + why : why, 'error')
}
