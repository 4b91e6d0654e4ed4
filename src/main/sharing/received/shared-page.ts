// A page that somebody else shares, as it is kept here. Whoever shares it chooses its names and texts: none of them may
// lead out of its folder, speak for Ombrel in its front matter, or bring a file that is no picture.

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
  /** As the gateway calls the share. */
  id: string
  title: string
  /** The address of whoever shares it. */
  owner: string
  sharedAt: string
  updatedAt: string
  isMeeting: boolean
  markdown: string
  /** By the names that the page gives them. */
  images: Map<string, Buffer>
}

/** Throws when there is nothing to keep of what the gateway sent. */
export function readSharedPage(id: string, reply: Record<string, unknown>): SharedPage {
  const { owner_email, title, kind, shared_at, updated_at, markdown, assets } = reply
  if (typeof markdown !== 'string') throw new Error('it has no text')
  if (isTooLong(markdown)) throw new Error('it is over the 512 KB sharing limit')
  return {
    id,
    title: clip(asLine(title), TITLE_CHARS) || 'Untitled',
    owner: clip(asLine(owner_email), OWNER_CHARS) || 'someone',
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
  // Not every disk tells "A.png" from "a.png".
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

/** Characters that turn the direction of a text, or that nobody sees, let a name look like another. */
const DECEIVING = /[\p{Bidi_Control}\u200b\u2060\ufeff]/gu

function asLine(value: unknown): string {
  return typeof value === 'string' ? inOneLine(value.replace(DECEIVING, '').replace(/\p{Cc}/gu, ' ')) : ''
}

/** Where the page goes in the wiki of shared pages, as long as no other page is there. */
export function placeFor({ id, owner, title }: SharedPage): string {
  const folder = excerpt(owner.toLowerCase().replace(/[^a-z0-9]+/g, '-'), 0, OWNER_FOLDER_CHARS)
  return `raw/shared/${folder.replace(/^-|-$/g, '') || 'someone'}/${slugify(title)}-${shortId(id)}.md`
}

/** The name under which a picture is kept: all pages of one person share a folder for theirs. */
export function keptName({ id }: SharedPage, image: string): string {
  return `${shortId(id)}-${image}`
}

function shortId(id: string): string {
  return id.replace(/[^A-Za-z0-9]+/g, '').slice(0, 8) || 'item'
}

/** The page's file; `names` are those of the pictures that could be kept. */
export function fileOf(page: SharedPage, names: ReadonlyMap<string, string>): string {
  // The page's own heading would stand twice.
  const body = renameImages(page.markdown, names).replace(/^#[ \t]+\S.*(?:[\r\n]+|$)/, '')
  return `---
title: ${JSON.stringify(page.title)}
source: ${JSON.stringify(`Shared by ${page.owner}`)}
via: ${SHARED_WIKI}
shared_by: ${JSON.stringify(page.owner)}
shared_at: ${stamp(page.sharedAt)}
updated: ${stamp(page.updatedAt)}
share_id: ${stamp(page.id)}
kind: ${page.isMeeting ? 'meeting' : 'page'}
tags: [${page.isMeeting ? 'meeting, shared' : 'shared'}]
---

# ${page.title}

${body.trimEnd()}
`
}

/** As the gateway gave it when it is the plain word that it should be. */
function stamp(value: string): string {
  const line = clip(asLine(value), STAMP_CHARS)
  return /^[\w:.+-]*$/.test(line) ? line : JSON.stringify(line)
}
