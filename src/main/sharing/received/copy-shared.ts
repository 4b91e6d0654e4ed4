import { existsSync } from 'node:fs'
import { copyFile, mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { WikiPageMeta } from '../../../shared/contract/wiki.ts'
import { extOf } from '../../../shared/documents.ts'
import { fieldIn, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { COMMON_WIKI, DOC_SECTION, SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { flushSoon, writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { freeFileName } from '../../foundation/file-name.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { pagesChanged, readWikiPage } from '../../knowledge/pages.ts'
import { assertWikiName, resolveWikiPath, slugify } from '../../knowledge/wikis.ts'
import { imagesIn, renameImages } from '../linked-images.ts'
import { imageTypeOf } from '../share-limits.ts'

/**
 * Copies a page that somebody shares with the user, and its pictures, into one of the user's own wikis. The copy stays
 * as it is when the owner changes the page or stops sharing it. Throws a sentence for the user if the wiki isn't their
 * own.
 */
export async function copySharedToWiki(relPath: string, toWiki: string): Promise<WikiPageMeta> {
  assertWikiName(toWiki)
  // The common wiki has no folder until it has its first page, but every user has it.
  if (toWiki === SHARED_WIKI || (toWiki !== COMMON_WIKI && !existsSync(dataPath('wiki', toWiki)))) {
    throw new ErrorForUser({ en: 'Pick one of your own wikis.', zh: '请选一个你自己的空间。' })
  }
  const { front, body } = splitFrontmatter((await readWikiPage(SHARED_WIKI, relPath)).content)
  const title = fieldIn(front, 'title') || relPath.replace(/^.*\/|\.md$/gi, '')
  const owner = fieldIn(front, 'shared_by')

  const folder = dataPath('wiki', toWiki, DOC_SECTION)
  const file = freeFileName(folder, slugify(title), '.md')
  const slug = file.slice(0, -'.md'.length)
  const from = join(dirname(resolveWikiPath(SHARED_WIKI, relPath)), 'assets')
  const names = await copyImages(imagesIn(body), from, join(folder, 'assets'), slug)
  const page = `---
title: ${JSON.stringify(title)}
tags: [shared]
source: ${JSON.stringify(owner ? `Shared by ${owner}` : 'Shared page')}
via: shared
quotesOthers: true
ingested: ${new Date().toISOString()}
---

${renameImages(body, names).trim()}
`
  writeFileAtomicSync(join(folder, file), page)
  pagesChanged.emit()
  const copyPath = `${DOC_SECTION}/${file}`
  const copy = (await listWikiPages()).find((one) => one.wiki === toWiki && one.relPath === copyPath)
  if (!copy)
    throw new ErrorForUser({
      en: "Copied, but couldn't find the new page.",
      zh: '已经复制，但没找到新页面。',
    })
  return copy
}

/**
 * Copies pictures and returns the new name of each by its old one. The copies are named after their page (`slug`).
 * Pictures that can't be copied are skipped.
 */
async function copyImages(
  images: string[],
  from: string,
  to: string,
  slug: string,
): Promise<Map<string, string>> {
  const names = new Map<string, string>()
  await mkdir(to, { recursive: true })
  for (const name of images.filter(imageTypeOf)) {
    const copyName = freeFileName(to, slug, `.${extOf(name)}`)
    const isCopied = await copyFile(join(from, name), join(to, copyName)).then(
      () => true,
      () => false,
    )
    // The link would otherwise show a picture of the user's own that has this name, and share it with the page.
    names.set(name, isCopied ? copyName : `missing-${copyName}`)
    if (isCopied) flushSoon(join(to, copyName))
  }
  return names
}
