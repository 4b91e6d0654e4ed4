// Gets the text out of web pages, including those that unpack themselves in the browser. Such a page contains the real
// page and its files as JSON and base64 in script elements.

import { gunzipSync } from 'node:zlib'
import { isRecord, parsedJson, record, text } from '../../../shared/untrusted.ts'
import { htmlToText, titleOf } from './html-text.ts'
import { looksMinified, proseFromSource } from './prose-in-code.ts'

const ASSET_TEXT_CAP = 512 * 1024
const TEXT_MIME = /^(?:text\/|application\/(?:(?:x-)?javascript|json|(?:xhtml\+)?xml))/i
const SCRIPT_MIME = /javascript|jsx|ecmascript/i
/** If a page has less text than this, its scripts add the rest in the browser. */
const SHELL_CHARS = 400

interface BundledPage {
  title: string
  templateHtml: string
  assets: { mime: string; text: string }[]
}

/** Returns the text and the title of a page. The title is empty if the page has none. */
export function extractHtmlText(html: string): { text: string; title: string; isBundled: boolean } {
  const bundled = unpackBundledPage(html)
  const title = bundled ? bundled.title : titleOf(html)
  return {
    text: bundled ? bundledPageToText(bundled) : htmlToText(html),
    // The loader's own title says nothing about the document.
    title: /bundled page|unpacking/i.test(title) ? '' : title,
    isBundled: bundled !== null,
  }
}

/** Returns the real page and its texts, or null for an ordinary page. */
export function unpackBundledPage(html: string): BundledPage | null {
  const templateHtml = parsedJson(scriptOfType(html, 'template'))
  if (typeof templateHtml !== 'string') return null
  const manifest = record(parsedJson(scriptOfType(html, 'manifest')))
  const assets = Object.values(manifest).flatMap(readAsset)
  return { title: titleOf(templateHtml), templateHtml, assets }
}

function scriptOfType(html: string, type: 'template' | 'manifest'): string {
  const opening = new RegExp(`<script\\s+type="__bundler/${type}"[^<>]*>`, 'i').exec(html)
  if (!opening) return ''
  const rest = html.slice(opening.index + opening[0].length)
  const length = rest.search(/<\/script\b/i)
  return length < 0 ? rest : rest.slice(0, length)
}

/** Returns an empty list for pictures, fonts and libraries, and for files that are damaged or too large. */
function readAsset(asset: unknown): BundledPage['assets'] {
  if (!isRecord(asset) || typeof asset.data !== 'string') return []
  const mime = text(asset.mime)
  if (!TEXT_MIME.test(mime)) return []
  try {
    const packed = Buffer.from(asset.data, 'base64')
    const bytes = asset.compressed === true ? gunzipSync(packed, { maxOutputLength: ASSET_TEXT_CAP }) : packed
    if (bytes.length > ASSET_TEXT_CAP) return []
    const content = bytes.toString('utf8')
    return SCRIPT_MIME.test(mime) && looksMinified(content) ? [] : [{ mime, text: content }]
  } catch {
    return []
  }
}

function bundledPageToText({ templateHtml, assets }: BundledPage): string {
  const shown = htmlToText(templateHtml)
  const texts = shown.length < SHELL_CHARS ? assets.map(assetText) : []
  return [shown, ...texts].filter(Boolean).join('\n\n').trim()
}

function assetText({ mime, text }: BundledPage['assets'][number]): string {
  if (/markdown|plain/i.test(mime)) return text.trim()
  if (/html/i.test(mime)) return htmlToText(text)
  return SCRIPT_MIME.test(mime) ? proseFromSource(text) : ''
}
