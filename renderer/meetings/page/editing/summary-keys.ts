// Defines what Enter, Backspace and other keys do in the editor of a summary.

import { baseKeymap, toggleMark } from 'prosemirror-commands'
import { redo, undo } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import { type Command, type EditorState, TextSelection } from 'prosemirror-state'
import { isItem, type LineAttributes, PARAGRAPH, schema } from './summary-lines.ts'

export const KEYS: Record<string, Command> = {
  ...baseKeymap,
  Enter: newLine,
  'Shift-Enter': newLine,
  Backspace: joinLines,
  'Mod-b': toggleMark(schema.marks.strong),
  'Mod-z': undo,
  'Mod-y': redo,
  'Shift-Mod-z': redo,
}

function attributes(line: Node): LineAttributes {
  return line.attrs as LineAttributes
}

/** Begins a new line. In a list this is the next item, but in an empty item it leaves the list, or the inner list. */
function newLine(state: EditorState, dispatch?: (transaction: EditorState['tr']) => void): boolean {
  const { $from } = state.selection
  const line = $from.parent
  const { start, anchors } = attributes(line)
  if (isItem(start) && line.content.size === 0) {
    const outside = /^ {2}/m.test(start) ? start.replace(/^ {2}/m, '') : PARAGRAPH
    dispatch?.(state.tr.setNodeMarkup($from.before(), null, { start: outside }))
    return true
  }
  const transaction = state.tr.deleteSelection()
  const at = transaction.selection.$from
  const isAtEnd = at.parentOffset === at.parent.content.size
  const next = { start: isItem(start) ? nextItem(start) : PARAGRAPH, anchors: isAtEnd ? '' : anchors }
  dispatch?.(transaction.split(at.pos, 1, [{ type: schema.nodes.line, attrs: next }]).scrollIntoView())
  return true
}

function nextItem(start: string): string {
  const item = start.replace(/^\n+/, '').replace(/\[[xX]\]/, '[ ]')
  return item.replace(/\d+/, (number) => String(Number(number) + 1))
}

/**
 * Handles Backspace. At the beginning of an item or a heading, it turns the line into plain text; at the beginning of plain text,
 * it joins the line with the one above, together with the anchors of both.
 */
function joinLines(
  state: EditorState,
  dispatch?: (transaction: EditorState['tr']) => void,
  view?: Parameters<Command>[2],
): boolean {
  const { $from, empty } = state.selection
  if (!empty || $from.parentOffset > 0) return baseKeymap.Backspace!(state, dispatch, view)
  const line = $from.parent
  const { start, anchors } = attributes(line)
  const place = $from.before()
  if (start.trim()) {
    dispatch?.(state.tr.setNodeMarkup(place, null, { start: PARAGRAPH, anchors }))
    return true
  }
  const above = state.doc.resolve(place).nodeBefore
  if (!above) return true
  const both = [...new Set([attributes(above).anchors, anchors].filter(Boolean))].join(' ')
  const joined = state.tr
    .setNodeMarkup(place - above.nodeSize, null, { ...above.attrs, anchors: both })
    .join(place)
  dispatch?.(joined.setSelection(TextSelection.create(joined.doc, place - 1)).scrollIntoView())
  return true
}
