import { useEffect, useRef } from 'react'
import { typeBody } from './body-edits.ts'
import { useOpenPage } from './page-state.ts'

/** The body as it is written. The field holds the text by itself: a page may have a megabyte. */
export function BodyEditor() {
  const area = useRef<HTMLTextAreaElement>(null)
  const original = useOpenPage((open) => open.draft?.original)

  useEffect(() => {
    const { value } = area.current!
    // Where the reader was, and not at the end of a long text. What is typed before the title's mark takes the title away.
    const start = /^(?:#[ \t][^\n]*\n+)?/.exec(value)![0].length
    area.current!.focus({ preventScroll: true })
    area.current!.setSelectionRange(start, start)
  }, [])

  return (
    <textarea
      // An edit that came back, or that goes on from a saved one, has another beginning.
      key={original}
      ref={area}
      aria-label="Text of the page"
      defaultValue={useOpenPage.getState().draft?.text}
      onChange={(event) => typeBody(event.target.value)}
      className="h-[68vh] w-full resize-none rounded-lg border border-line bg-card px-4 py-3 font-mono text-base text-ink shadow-card outline-none focus:border-ink/45"
    />
  )
}
