import { placeOfSought } from '../../../src/shared/words/searchable.ts'

/** A text in which the first place with the searched words is marked. `sought` is as `asSearched` returns it. */
export function Marked({ text, sought }: { text: string; sought: string }) {
  const at = sought ? placeOfSought(text, sought) : -1
  if (at < 0) return text
  const end = at + sought.length
  return (
    <>
      {text.slice(0, at)}
      <mark className="rounded-sm bg-accent/18 text-ink">{text.slice(at, end)}</mark>
      {text.slice(end)}
    </>
  )
}
