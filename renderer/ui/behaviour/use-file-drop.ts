import { type DragEvent, useRef, useState } from 'react'

/** Lets the user drop files on an element: spread `target` on it. `isOver` is true while files are held over it. */
export function useFileDrop(take: (files: File[]) => void) {
  const [isOver, setOver] = useState(false)
  /** The user drags something of this page. The browser treats a picture of the page as a file too. */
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
