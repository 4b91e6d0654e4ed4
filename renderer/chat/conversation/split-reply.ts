// Splits a long reply of the assistant into two parts, which are easier to read.

const LONG_CHARS = 700
/** Many models write headings as a line in bold. */
const HEADING = /^(?:#{1,6} .*|\*\*.*\*\*:?)$/

/** Returns the reply in two parts, split between the two paragraphs nearest to its middle, or in one if it is short. */
export function splitReply(text: string): string[] {
  if (text.length < LONG_CHARS) return [text]
  const blocks = text.split(/\n{2,}/)
  if (blocks.length < 3) return [text]

  let isInCode = false
  let position = 0
  let best: { after: number; distance: number } | null = null
  for (const [at, block] of blocks.slice(0, -1).entries()) {
    position += block.length + 2
    if (block.split('```').length % 2 === 0) isInCode = !isInCode
    // A table stays with the sentence before it, an indented paragraph with its list, and a text with its heading.
    if (isInCode || /^[\s|]/.test(blocks[at + 1]!) || HEADING.test(block)) continue
    const distance = Math.abs(position - text.length / 2)
    if (!best || distance < best.distance) best = { after: at + 1, distance }
  }
  if (!best) return [text]

  const parts = [blocks.slice(0, best.after), blocks.slice(best.after)].map((part) => part.join('\n\n'))
  return parts.every((part) => part.trim()) ? parts : [text]
}
