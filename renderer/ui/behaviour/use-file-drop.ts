import { type DragEvent, useRef, useState } from 'react'

/** What an element needs to take files that are dropped on it, and whether some are held over it now. */
export function useFileDrop(take: (files: File[]) => void) {
  const [isOver, setOver] = useState(false)
  /** A picture of the page itself counts as a file too. */
  const isOwn = useRef(false)
  const target = {
    onDragStart() {
      isOwn.current = true
    },
    onDragEnd() {
      isOwn.current = false
    },
    onDragOver(event: DragEvent) {
      if (isOwn.current || !event.dataTransfer.types.includes('Files')) return
      event.preventDefault()
      setOver(true)
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false)
    },
    onDrop(event: DragEvent) {
      if (!isOver) return
      event.preventDefault()
      setOver(false)
      take([...event.dataTransfer.files])
    },
  }
  return { isOver, target }
}
