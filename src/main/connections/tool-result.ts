// What a tool of a server has returned, as text for the model.

import { isRecord, list, onlyText, record } from '../../shared/untrusted.ts'
import { asJson, firstSentences } from './tool-listing.ts'

/** The result in words. Pictures, sounds and other files are only named. */
export function renderToolResult(result: unknown): { text: string; isError: boolean } {
  const { content, structuredContent, toolResult, isError } = record(result)
  const items = list(content).filter(isRecord)
  const pieces = items.map(pieceOf).filter((piece) => piece !== '')
  // Servers send structured content beside the same in words.
  if (!items.some(hasText) && structuredContent !== undefined && structuredContent !== null) {
    pieces.push(asJson(structuredContent))
  }
  // Servers of the first version of the protocol answer with this field alone.
  if (pieces.length === 0 && toolResult !== undefined) pieces.push(onlyText(toolResult) ?? asJson(toolResult))
  return { text: pieces.join('\n').trim() || '(no output)', isError: isError === true }
}

type Item = Record<string, unknown>

function hasText({ type, text, resource }: Item): boolean {
  if (type === 'text') return Boolean(onlyText(text))
  return type === 'resource' && Boolean(onlyText(record(resource).text))
}

function pieceOf(item: Item): string {
  const type = onlyText(item.type) ?? ''
  const mimeType = onlyText(item.mimeType)
  switch (type) {
    case '':
      return ''
    case 'text':
      return onlyText(item.text) ?? ''
    case 'resource':
      return isRecord(item.resource) ? attachedFile(item.resource) : '[resource content]'
    case 'resource_link':
      return linkTo(item)
    case 'image':
    case 'audio':
      return `[${type}${mimeType ? `, ${mimeType}` : ''} — not shown here]`
    default:
      return `[${type} content]`
  }
}

function attachedFile(file: Item): string {
  const [uri, text, mimeType] = [onlyText(file.uri), onlyText(file.text), onlyText(file.mimeType)]
  if (text) return `[${uri || 'attached file'}]\n${text}`
  const problem = text === '' ? 'it is empty' : 'its contents are not text'
  return `[attached file ${uri ?? ''}${mimeType ? ` (${mimeType})` : ''} — ${problem}]`
}

function linkTo(item: Item): string {
  const [name, uri, description] = [onlyText(item.name), onlyText(item.uri), onlyText(item.description)]
  const place = [name, uri].filter(Boolean).join(' — ')
  return `[link] ${place}${description ? ` (${firstSentences(description, 160)})` : ''}`
}
