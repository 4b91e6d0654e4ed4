import { type ComponentProps, useEffect, useMemo, useState } from 'react'
import { piecesOf } from './long-text-pieces.ts'
import { Markdown } from './markdown.tsx'

interface LongMarkdownProps extends ComponentProps<typeof Markdown> {
  /** Called each time another piece of the text has been drawn. */
  onDrawn: () => void
}

/** Draws a long text piece by piece, so that its beginning can be read at once. */
export function LongMarkdown({ content, onDrawn, ...props }: LongMarkdownProps) {
  const { isPlain } = props
  const pieces = useMemo(() => (isPlain ? [content] : piecesOf(content)), [content, isPlain])
  const [drawn, setDrawn] = useState(1)

  useEffect(() => {
    onDrawn()
    if (drawn >= pieces.length) return
    const timer = setTimeout(() => setDrawn(drawn + 1))
    return () => clearTimeout(timer)
  }, [drawn, pieces, onDrawn])

  return pieces.slice(0, drawn).map((piece, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece of a text has no key but its position
    <Markdown key={at} content={piece} {...props} className="mt-2.5 first:mt-0" />
  ))
}
