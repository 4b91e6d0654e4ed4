// What a link in a text leads to.

import { decoded, OPENED_OUTSIDE } from '../../src/shared/link-parts.ts'
import type { AssetBase } from './text-context.ts'

export type LinkTarget =
  | { kind: 'time'; time: string }
  | { kind: 'search'; query: string }
  | { kind: 'page'; wiki: string; relPath: string }
  | { kind: 'file'; wiki: string; relPath: string }
  | { kind: 'outside'; url: string }
  /** A scheme that nothing here may open, or a relative path with nothing to start from. */
  | { kind: 'inert' }

export function readLink(href: string, assetBase?: AssetBase): LinkTarget {
  const [, name, value = ''] = /^#(t|wikisearch|entity)=(.*)$/s.exec(href) ?? []
  if (name === 't') return { kind: 'time', time: value }
  if (name === 'wikisearch') return { kind: 'search', query: decoded(value) }
  if (name === 'entity') {
    const [wiki = '', ...path] = decoded(value).split('/')
    return { kind: 'page', wiki, relPath: path.join('/') }
  }
  if (URL.canParse(href)) {
    const { protocol } = new URL(href)
    return OPENED_OUTSIDE.includes(protocol) ? { kind: 'outside', url: href } : { kind: 'inert' }
  }
  if (!assetBase || /^[#/]/.test(href)) return { kind: 'inert' }
  return { kind: 'file', wiki: assetBase.wiki, relPath: besidePage(assetBase, href) }
}

const HERE = 'https://here.invalid'

/**
 * The whole address of an image on another site; null for any other image. It is read as a browser reads it, to which
 * "HTTPS:" and a mere "//" lead elsewhere too.
 */
export function remoteAddress(src: string): string | null {
  const address = URL.parse(src, HERE)
  if (!address) return src
  return /^https?:$/.test(address.protocol) && address.origin !== HERE ? address.href : null
}

/** The path in the wiki of a file that a page names relative to itself. */
export function besidePage({ dir }: AssetBase, target: string): string {
  return `${dir.replace(/\/+$/, '')}/${decoded(target.replace(/^\.\//, ''))}`
}
