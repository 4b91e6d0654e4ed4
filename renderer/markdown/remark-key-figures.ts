/*
 * Walks the syntax tree of a Markdown text and replaces its text nodes by plain and `strong`
 * pieces, as `splitKeyFigures` divides them. The tree is changed in place.
 */
import { splitKeyFigures } from '../../src/shared/key-figures.ts'

interface TreeNode {
  type: string
  value?: string
  children?: TreeNode[]
}

// Bold already, or not running text.
const NO_FIGURES = ['strong', 'link', 'linkReference', 'heading', 'inlineCode', 'code', 'html']

/** Sets the key figures of a text in bold. */
export function remarkKeyFigures() {
  return embolden
}

function embolden(node: TreeNode) {
  if (!node.children || NO_FIGURES.includes(node.type)) return
  node.children = node.children.flatMap((child) => {
    // One text node can become several siblings, which is why the caller uses `flatMap`.
    if (child.type === 'text') return splitKeyFigures(child.value ?? '').map(pieceNode)
    embolden(child)
    return child
  })
}

function pieceNode({ text, figure }: { text: string; figure: boolean }): TreeNode {
  const piece = { type: 'text', value: text }
  return figure ? { type: 'strong', children: [piece] } : piece
}
