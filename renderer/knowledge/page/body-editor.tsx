import { useEffect, useRef, useState } from 'react'
import { writeOn } from '../../ui/fields/write-on.ts'
import { typeBody } from './body-edits.ts'
import { useOpenPage } from './page-state.ts'

/** The body as it is written. The field holds the text by itself: a page may have a megabyte. */
export function BodyEditor() {
  const area = useRef<HTMLTextAreaElement>(null)
  const [first] = useState(() => useOpenPage.getState().draft!.text)
  const held = useRef(first)

  useEffect(() => {
    // Where the reader was, and not at the end of a long text. What is typed before the title's mark takes the title away.
    const start = /^(?:#[ \t][^\n]*\n+)?/.exec(first)![0].length
    writeOn(area.current!, start)

    return useOpenPage.subscribe(({ draft }) => {
      // An edit that was given up can come back while another one has begun.
      if (!draft || draft.text === held.current) return
      held.current = draft.text
      area.current!.value = draft.text
    })
  }, [first])

  return (
    <textarea
      ref={area}
      aria-label="Text of the page"
      defaultValue={first}
      onChange={({ target }) => {
        held.current = target.value
        typeBody(held.current)
      }}
      className="h-[68vh] w-full resize-none rounded-lg border border-line bg-card px-4 py-3 font-mono text-base text-ink shadow-card outline-none focus:border-ink/45"
    />
  )
}
