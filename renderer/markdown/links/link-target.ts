// Finds out what a link in a text leads to.

import { decoded, OPENED_OUTSIDE } from '../../../src/shared/link-parts.ts'
import type { AssetBase } from '../text-context.ts'

export type LinkTarget =
  | { kind: 'time'; time: string }
  | { kind: 'search'; query: string; wiki?: string }
  | { kind: 'page'; wiki: string; relPath: string }
  /** Leads to a heading of the same text. */
  | { kind: 'heading'; heading: string }
  | { kind: 'file'; wiki: string; relPath: string }
  | { kind: 'outside'; url: string }
  /** Can't be followed: a link of a kind that must not be opened, or a relative path where the folder isn't known. */
  | { kind: 'inert' }

export function readLink(href: string, assetBase?: AssetBase): LinkTarget {
  const [, name, value = ''] = /^#(t|wikisearch|entity)=(.*)$/s.exec(href) ?? []
  if (name === 't') return { kind: 'time', time: value }
  if (name === 'entity') {
    const [wiki = '', ...path] = decoded(value).split('/')
    return { kind: 'page', wiki, relPath: path.join('/') }
  }
  // Notes of other applications link to their own headings: [[#Results]], or [Results](#results).
  const heading = name === 'wikisearch' ? decoded(value) : href
  if (assetBase && /^#[^\s#]/.test(heading)) return { kind: 'heading', heading: decoded(heading.slice(1)) }
  if (name === 'wikisearch') return { kind: 'search', query: decoded(value), wiki: assetBase?.wiki }
  if (URL.canParse(href)) {
    const { protocol } = new URL(href)
    return OPENED_OUTSIDE.includes(protocol) ? { kind: 'outside', url: href } : { kind: 'inert' }
  }
  if (!assetBase || /^[#/]/.test(href)) return { kind: 'inert' }
  // Notes of other applications link to each other by their files. The originals of pages are kept in "assets".
  const [, note] = /^(?!(?:\.\/)?assets\/)(?:[^#?]*\/)?([^/#?]+)\.(?:md|markdown)(?:#|$)/i.exec(href) ?? []
  if (note) return { kind: 'search', query: decoded(note), wiki: assetBase.wiki }
  return { kind: 'file', wiki: assetBase.wiki, relPath: besidePage(assetBase, href) }
}

const HERE = 'https://here.invalid'

/**
 * Returns the whole address of an image on another site; null for any other image. The address is parsed as browsers do it, since
 * for them "HTTPS:" and a leading "//" lead to other sites too.
 */
export function remoteAddress(src: string): string | null {
  const address = URL.parse(src, HERE)
  if (!address) return src
  return /^https?:$/.test(address.protocol) && address.origin !== HERE ? address.href : null
}

/** Returns the path in the wiki of a file to which a page has a relative link. */
export function besidePage({ dir }: AssetBase, target: string): string {
  return `${dir.replace(/\/+$/, '')}/${decoded(target.replace(/^\.\//, ''))}`
}
