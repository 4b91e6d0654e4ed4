// Reads a page that somebody else shares, and writes it as the file that is stored here. The other person chooses all
// names and texts in it. They must not lead to another folder or add anything to the front matter, and only pictures
// are accepted as files.

import { SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { clip, excerpt, inOneLine } from '../../../shared/text.ts'
import { list, record, text } from '../../../shared/untrusted.ts'
import { slugify } from '../../knowledge/wikis.ts'
import { renameImages } from '../linked-images.ts'
import { imageTypeOf, isPlainName, isTooLong, roomForImages } from '../share-limits.ts'

const TITLE_CHARS = 200
const OWNER_CHARS = 120
const OWNER_FOLDER_CHARS = 60
const STAMP_CHARS = 80

export interface SharedPage {
  /** The gateway's id of the share. */
  id: string
  title: string
  /** The email address of the person who shares the page. */
  owner: string
  sharedAt: string
  updatedAt: string
  isMeeting: boolean
  markdown: string
  /** The content of each picture, by its name in the page. */
  images: Map<string, Buffer>
}

/** Reads the gateway's answer. Throws an error for the log if it contains no page that can be stored. */
export function readSharedPage(id: string, reply: Record<string, unknown>): SharedPage {
  const { owner_email, title, kind, shared_at, updated_at, markdown, assets } = reply
  if (typeof markdown !== 'string') throw new Error('it has no text')
  if (isTooLong(markdown)) throw new Error('it is over the 512 KB sharing limit')
  return {
    id,
    title: clip(plainLine(title), TITLE_CHARS) || 'Untitled',
    owner: clip(plainLine(owner_email), OWNER_CHARS) || 'someone',
    sharedAt: text(shared_at),
    updatedAt: text(updated_at),
    isMeeting: kind === 'meeting',
    markdown,
    images: readImages(assets),
  }
}

function readImages(assets: unknown): Map<string, Buffer> {
  const images = new Map<string, Buffer>()
  const hasRoom = roomForImages()
  // In lower case, since many disks treat "A.png" and "a.png" as the same file.
  const taken = new Set<string>()
  for (const { name, data } of list(assets).map(record)) {
    if (typeof name !== 'string' || typeof data !== 'string') continue
    if (!isPlainName(name) || !imageTypeOf(name) || taken.has(name.toLowerCase())) continue
    const image = Buffer.from(data, 'base64')
    if (!hasRoom(image.length)) continue
    taken.add(name.toLowerCase())
    images.set(name, image)
  }
  return images
}

/** Invisible characters, and those that change the direction of a text. They can make one name look like another. */
const DECEPTIVE_CHARACTERS = /[\p{Bidi_Control}\u200b\u2060\ufeff]/gu

function plainLine(value: unknown): string {
  return typeof value === 'string'
    ? inOneLine(value.replace(DECEPTIVE_CHARACTERS, '').replace(/\p{Cc}/gu, ' '))
    : ''
}

/**
 * Returns the path for a new page in the wiki of shared pages. The caller changes it if another page is already there.
 */
export function pathForPage({ id, owner, title }: SharedPage): string {
  const folder = excerpt(owner.toLowerCase().replace(/[^a-z0-9]+/g, '-'), 0, OWNER_FOLDER_CHARS)
  return `raw/shared/${folder.replace(/^-|-$/g, '') || 'someone'}/${slugify(title)}-${shortId(id)}.md`
}

/**
 * Returns the file name for a picture. It begins with the id of the share, since all pages from one person have their
 * pictures in the same folder.
 */
export function storedImageName({ id }: SharedPage, image: string): string {
  return `${shortId(id)}-${image}`
}

function shortId(id: string): string {
  return id.replace(/[^A-Za-z0-9]+/g, '').slice(0, 8) || 'item'
}

/** Returns the text of the page's file. `names` has the new name of each picture that was stored. */
export function pageFileContent(page: SharedPage, names: ReadonlyMap<string, string>): string {
  // The title is added above the text, so a heading that repeats it is left out. Another one belongs to the text.
  const isTitle = (heading: string) =>
    page.isMeeting || heading.trim().toLowerCase() === page.title.toLowerCase()
  const body = renameImages(page.markdown, names).replace(/^#[ \t]+(\S.*)(?:[\r\n]+|$)/, (line, heading) =>
    isTitle(heading) ? '' : line,
  )
  return `---
title: ${JSON.stringify(page.title)}
source: ${JSON.stringify(`Shared by ${page.owner}`)}
via: ${SHARED_WIKI}
shared_by: ${JSON.stringify(page.owner)}
shared_at: ${frontMatterValue(page.sharedAt)}
updated: ${frontMatterValue(page.updatedAt)}
share_id: ${frontMatterValue(page.id)}
kind: ${page.isMeeting ? 'meeting' : 'page'}
tags: [${page.isMeeting ? 'meeting, shared' : 'shared'}]
---

# ${page.title}

${body.trimEnd()}
`
}

/** Returns a value of the gateway for the front matter: as it is if it is a simple word, and otherwise in quotes. */
function frontMatterValue(value: string): string {
  const line = clip(plainLine(value), STAMP_CHARS)
  return /^[\w:.+-]*$/.test(line) ? line : JSON.stringify(line)
}
