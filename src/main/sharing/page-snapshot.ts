import { readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { extOf } from '../../shared/documents.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { type PagePart, partsOfPage } from '../../shared/knowledge/page-parts.ts'
import { isMeetingPage, SHARED_WIKI, samePage } from '../../shared/knowledge/page-place.ts'
import { withoutHidden, withoutTranscript } from '../../shared/knowledge/shown-text.ts'
import { textForOthers } from '../../shared/meetings/own-notes.ts'
import { marksFromComments } from '../../shared/meetings/summary-anchors.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { freeName } from '../foundation/file-name.ts'
import { listWikiPages } from '../knowledge/page-list.ts'
import { readWikiPage } from '../knowledge/pages.ts'
import { resolveWikiPath } from '../knowledge/wikis.ts'
import { meetingOfPage } from '../meetings/meeting-page.ts'
import { withMarksOfMeeting } from '../meetings/summary/keep-marks.ts'
import { imagesIn, renameImages } from './linked-images.ts'
import { imageTypeOf, isPlainName, isTooLong, roomForImages } from './share-limits.ts'
import { codeBlock, textAsMarkdown } from './text-as-markdown.ts'

/** The copy that other people get: what the page or meeting shows when it is shared. */
export interface Snapshot {
  title: string
  markdown: string
  assets: Asset[]
  /** How many pictures of the page the copy has no room for. */
  leftOut?: number
}

interface Asset {
  name: string
  mime: string
  /** Base64. */
  data: string
}

/** Returns the copy of a knowledge page for other people. Throws a sentence for the user if it can't be shared. */
export async function pageSnapshot(wiki: string, relPath: string): Promise<Snapshot> {
  if (wiki === SHARED_WIKI) {
    throw new ErrorForUser({
      en: 'This page was shared with you — ask its owner to share it on.',
      zh: '这个页面是别人分享给你的——请让原作者来分享。',
    })
  }
  const shown = await shownText({ wiki, relPath })
  if (isTooLong(shown)) {
    throw new ErrorForUser({
      en: 'This page is over the 512 KB sharing limit.',
      zh: '这个页面超过了 512 KB 的分享上限。',
    })
  }
  const folder = join(dirname(resolveWikiPath(wiki, relPath)), 'assets')
  const { assets, names, leftOut } = await readImages(folder, imagesIn(shown))
  const listed = (await listWikiPages()).find((page) => samePage(page, { wiki, relPath }))
  return {
    title: listed?.title ?? relPath.replace(/^.*\/|\.md$/gi, ''),
    markdown: `${renameImages(shown, names).trim()}\n`,
    assets,
    leftOut,
  }
}

/** Returns the text of a page without what the page doesn't show. */
async function shownText(page: PagePlace): Promise<string> {
  const { content } = await readWikiPage(page.wiki, page.relPath)
  const { front, body } = splitFrontmatter(content)
  if (!isMeetingPage(page)) return partsOfPage(front, body).map(partForOthers).join('')
  const id = meetingOfPage(page)
  const copied = withoutTranscript(body)
  return textForOthers(withoutHidden(id ? withMarksOfMeeting(id, copied) : copied))
}

function partForOthers({ text, written }: PagePart): string {
  if (written === 'markdown') return textForOthers(withoutHidden(text))
  const given = textForOthers(marksFromComments(text))
  return written === 'code' ? codeBlock(given) : textAsMarkdown(given)
}

/**
 * Returns the pictures of a page, and the name of each in the copy: pictures are named after their page, in any script, but a share allows
 * only simple names. Skips files that are missing or not pictures, and counts those for which there is no room.
 */
async function readImages(
  folder: string,
  files: string[],
): Promise<{ assets: Asset[]; names: Map<string, string>; leftOut: number }> {
  const assets: Asset[] = []
  const names = new Map<string, string>()
  const hasRoom = roomForImages()
  let leftOut = 0
  const isTaken = (stem: string) => [...files, ...names.values()].some((name) => name.startsWith(`${stem}.`))
  for (const file of files) {
    const mime = imageTypeOf(file)
    const path = join(folder, file)
    const size = mime ? ((await stat(path).catch(() => null))?.size ?? 0) : 0
    if (!mime || size === 0) continue
    const image = hasRoom(size) ? await readFile(path).catch(() => null) : null
    if (!image) {
      leftOut++
      continue
    }
    const name = isPlainName(file) ? file : `${freeName('image', isTaken)}.${extOf(file)}`
    names.set(file, name)
    assets.push({ name, mime, data: image.toString('base64') })
  }
  return { assets, names, leftOut }
}
