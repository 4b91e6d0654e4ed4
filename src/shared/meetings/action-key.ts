import { stripAnchors } from './summary-anchors.ts'

/** Names an action item by its words, so that core and pages mean the same one; other words make another item. */
export function itemKey(item: string): string {
  const text = stripAnchors(item).trim()
  // FNV-1a. Ticks and to-dos on disk carry these keys, so the function can never change.
  let hash = 2166136261
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  return (hash >>> 0).toString(16)
}
