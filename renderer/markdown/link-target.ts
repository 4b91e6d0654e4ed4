// What a link in a text leads to.

import type { AssetBase } from './text-context.ts'

export type LinkTarget =
  | { kind: 'time'; time: string }
  | { kind: 'search'; query: string }
  | { kind: 'page'; wiki: string; relPath: string }
  | { kind: 'file'; wiki: string; relPath: string }
  | { kind: 'outside'; url: string }
  /** A scheme that nothing here may open, or a relative path with nothing to start from. */
  | { kind: 'inert' }

const OPENED_OUTSIDE = ['http:', 'https:', 'mailto:']

export function readLink(href: string, assetBase?: AssetBase): LinkTarget {
  const [, name, value = ''] = /^#(t|wikisearch|entity)=(.*)$/s.exec(href) ?? []
  if (name === 't') return { kind: 'time', time: value }
  if (name === 'wikisearch') return { kind: 'search', query: safeDecode(value) }
  if (name === 'entity') {
    const [wiki = '', ...path] = safeDecode(value).split('/')
    return { kind: 'page', wiki, relPath: path.join('/') }
  }
  if (URL.canParse(href)) {
    const { protocol } = new URL(href)
    return OPENED_OUTSIDE.includes(protocol) ? { kind: 'outside', url: href } : { kind: 'inert' }
  }
  if (!assetBase || /^[#/]/.test(href)) return { kind: 'inert' }
  return { kind: 'file', wiki: assetBase.wiki, relPath: besidePage(assetBase, href) }
}

/** The path in the wiki of a file that a page names relative to itself. */
export function besidePage({ dir }: AssetBase, target: string): string {
  return `${dir.replace(/\/+$/, '')}/${safeDecode(target.replace(/^\.\//, ''))}`
}

function safeDecode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
