import { splitKeyFigures } from './key-figures.ts'
import { type Content, part } from './read-markdown.ts'

/** Elements in which figures stay as they are: their text is bold already, or it isn't running text. */
const UNCHANGED_TAGS = ['strong', 'a', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'code', 'html', 'sup']

/** Sets the key figures of a text in bold. */
export function boldFigures(text: Content[]): Content[] {
  return text.flatMap((content): Content | Content[] => {
    if (typeof content === 'string') {
      return splitKeyFigures(content).map((piece) =>
        piece.figure ? part('strong', [piece.text]) : piece.text,
      )
    }
    if (UNCHANGED_TAGS.includes(content.tag)) return content
    return { ...content, children: boldFigures(content.children) }
  })
}
