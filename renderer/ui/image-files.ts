import type { ClipboardEvent } from 'react'

export const isImage = ({ type }: { type: string }) => type.startsWith('image/')

/** Word and Excel also put a picture of a copied text on the clipboard. That picture is left out. */
function pastedImages(pasted: DataTransfer): File[] {
  const isText = pasted.getData('text/html') !== '' && pasted.getData('text/plain').trim() !== ''
  return isText ? [] : [...pasted.files].filter(isImage)
}

/** Returns a handler for the field's `onPaste`, which takes pictures and leaves everything else to the field. */
export const onImagesPasted = (take: (images: File[]) => unknown) => (event: ClipboardEvent) => {
  const images = pastedImages(event.clipboardData)
  if (images.length === 0) return
  event.preventDefault()
  take(images)
}
