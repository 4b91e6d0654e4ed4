import { stripAnchors } from './summary-anchors.ts'

/** The key of an action item, which core and pages compute from its words. An item with other words is another item. */
export function itemKey(item: string): string {
  const text = stripAnchors(item).trim()
  // FNV-1a. Checked items and to-dos are stored with these keys, so the function must never change.
  let hash = 2166136261
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  return (hash >>> 0).toString(16)
}
