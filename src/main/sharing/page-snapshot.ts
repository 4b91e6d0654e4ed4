import { readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fieldIn, splitFrontmatter } from '../../shared/front-matter.ts'
import { SHARED_WIKI } from '../../shared/page-place.ts'
import { mainHeading } from '../../shared/prose.ts'
import { readWikiPage } from '../knowledge/pages.ts'
import { resolveWikiPath } from '../knowledge/wikis.ts'
import {
  imagesIn,
  isTooLong,
  MAX_ASSET_BYTES,
  MAX_ASSETS,
  MAX_TOTAL_ASSET_BYTES,
  sharedImageType,
} from './share-limits.ts'

/** What others get: a copy as things are now. */
export interface Snapshot {
  title: string
  markdown: string
  assets: Asset[]
}

interface Asset {
  name: string
  mime: string
  /** Base64. */
  data: string
}

export async function pageSnapshot(wiki: string, relPath: string): Promise<Snapshot> {
  if (wiki === SHARED_WIKI) {
    throw new Error('This page was shared with you — ask its owner to share it on.')
  }
  const { content } = await readWikiPage(wiki, relPath)
  const { front, body } = splitFrontmatter(content)
  if (isTooLong(body)) throw new Error('This page is over the 512 KB sharing limit.')
  return {
    title: fieldIn(front, 'title') || mainHeading(body)?.text || relPath.replace(/^.*\/|\.md$/gi, ''),
    markdown: `${body.trim()}\n`,
    assets: await readImages(join(dirname(resolveWikiPath(wiki, relPath)), 'assets'), imagesIn(body)),
  }
}

/** What is no picture, too large or gone is left out: the page is more important. */
async function readImages(folder: string, names: string[]): Promise<Asset[]> {
  const assets: Asset[] = []
  let bytesLeft = MAX_TOTAL_ASSET_BYTES
  for (const name of names) {
    if (assets.length === MAX_ASSETS) break
    const mime = sharedImageType(name)
    const path = join(folder, name)
    const { size } = (mime && (await stat(path).catch(() => null))) || { size: 0 }
    if (!mime || size === 0 || size > Math.min(MAX_ASSET_BYTES, bytesLeft)) continue
    const image = await readFile(path).catch(() => null)
    if (!image) continue
    assets.push({ name, mime, data: image.toString('base64') })
    bytesLeft -= size
  }
  return assets
}
