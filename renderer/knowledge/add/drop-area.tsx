import { type DragEvent, type ReactNode, useState } from 'react'
import { targetSpace } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { dropDocuments } from './drop-documents.ts'

/** The screen's left column, which takes documents too. */
export function DropArea({ children }: { children: ReactNode }) {
  const wiki = targetSpace(useKnowledge((state) => state.space))
  const [isOver, setOver] = useState(false)

  function over(event: DragEvent) {
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault()
    setOver(true)
  }

  function leave({ currentTarget, relatedTarget }: DragEvent) {
    if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false)
  }

  function drop(event: DragEvent) {
    if (!isOver) return
    event.preventDefault()
    setOver(false)
    void dropDocuments(event.dataTransfer.files, wiki)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a second way beside the button "Add"
    <div onDragOver={over} onDragLeave={leave} onDrop={drop} className="relative flex w-78 shrink-0 flex-col">
      {children}
      {isOver && (
        <div className="pointer-events-none absolute inset-2 z-20 grid place-items-center rounded-lg border-2 border-dashed border-ink/40 bg-surface/90">
          <p className="max-w-full truncate px-4 font-medium text-ink">Drop to add to {wiki}</p>
        </div>
      )}
    </div>
  )
}
