import type { ClipboardEvent } from 'react'

export const isImage = ({ type }: { type: string }) => type.startsWith('image/')

/** A text that was copied out of Word or Excel brings a picture of itself along, which nobody wants. */
function pastedImages(pasted: DataTransfer): File[] {
  const isText = pasted.getData('text/html') !== '' && pasted.getData('text/plain').trim() !== ''
  return isText ? [] : [...pasted.files].filter(isImage)
}

/** For a field in which pictures can be pasted: anything else is pasted as always. */
export const onImagesPasted = (take: (images: File[]) => unknown) => (event: ClipboardEvent) => {
  const images = pastedImages(event.clipboardData)
  if (images.length === 0) return
  event.preventDefault()
  take(images)
}
