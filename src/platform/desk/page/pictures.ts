import type { PictureType } from '../../desktop.ts'

const JPEG_QUALITY = 0.85

/** Makes a picture smaller if it is wider than `maxWidth`. Returns a data URL, or null if the picture can't be read. */
export async function scalePicture(url: string, maxWidth: number, type: PictureType): Promise<string | null> {
  const picture = new Image()
  picture.src = url
  try {
    await picture.decode()
  } catch {
    return null
  }
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(1, maxWidth / naturalWidth)
  const canvas = newCanvas(naturalWidth * scale, naturalHeight * scale)
  const pen = canvas.getContext('2d')!
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL(type, JPEG_QUALITY)
}

export function newCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width))
  canvas.height = Math.max(1, Math.round(height))
  return canvas
}

/** The bytes of a data URL in base64, without the "data:…;base64," in front. */
export function bytesOf(dataUrl: string): string {
  return dataUrl.slice(dataUrl.indexOf(',') + 1)
}

/** The bytes of a file in base64. */
export function readBytes(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(bytesOf(String(reader.result)))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}
