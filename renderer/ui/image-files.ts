export const isImage = ({ type }: { type: string }) => type.startsWith('image/')

/** A text that was copied out of Word or Excel brings a picture of itself along, which nobody wants. */
export function pastedImages(pasted: DataTransfer): File[] {
  const isText = pasted.getData('text/html') !== '' && pasted.getData('text/plain').trim() !== ''
  return isText ? [] : [...pasted.files].filter(isImage)
}
