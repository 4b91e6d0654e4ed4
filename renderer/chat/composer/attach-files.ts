// Attaches pictures and documents to the next message. Pictures are made small enough for a model. Of a document only the path is
// kept, and the core reads it from there.

import { LARGEST_FILE_MB, MOST_FILES, MOST_IMAGES } from '../../../src/shared/chat/attachment-limits.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { isImage } from '../../ui/image-files.ts'
import { languageNow } from '../../ui/language.ts'
import { changeDraft, useChat } from '../chat-state.ts'

export async function attachFiles(files: Iterable<File>): Promise<void> {
  const attached = Array.from(files, async (file) => {
    const isAttached = isImage(file) ? attachImage(file) : attachDocument(file)
    return (await isAttached) ? [] : [file]
  })
  tellLeftOut((await Promise.all(attached)).flat())
}

const LEFT_OUT = {
  en: (files: string[]) =>
    `Left out: ${files.join(', ')}. A message takes ${MOST_IMAGES} images, such as PNG or JPEG, and ${MOST_FILES} documents of up to ${LARGEST_FILE_MB} MB.`,
  zh: (files: string[]) =>
    `没能加上：${files.join('、')}。一条消息最多带 ${MOST_IMAGES} 张图片（PNG、JPEG 等）和 ${MOST_FILES} 个文件，每个文件不超过 ${LARGEST_FILE_MB} MB。`,
}

export function tellLeftOut(files: { name: string }[]): void {
  if (files.length === 0) return
  const names = files.map(({ name }) => name)
  showActionToast(LEFT_OUT[languageNow()](names), 'warning')
}

/** The conversion of the last picture. Pictures are converted one after the other, so that they stay in the order of the user. */
let latest: Promise<unknown> = Promise.resolve()

async function attachImage(file: File): Promise<boolean> {
  const { images, coming } = useChat.getState().draft
  if (images.length + coming.length >= MOST_IMAGES) return false
  const picture = latest.then(() => toDataUrl(file))
  latest = picture
  changeDraft({ coming: [...coming, picture] })
  const url = await picture
  const { draft } = useChat.getState()
  // If the picture is no longer in the draft, its message was sent in the meantime and waits for the picture.
  if (draft.coming.includes(picture)) {
    changeDraft({
      coming: draft.coming.filter((other) => other !== picture),
      images: url ? [...draft.images, url] : draft.images,
    })
  }
  return url !== null
}

function attachDocument(file: File): boolean {
  const { name, size } = file
  const path = ombrel.wiki.pathForFile(file)
  const { files } = useChat.getState().draft
  if (files.some((other) => other.path === path)) return true
  if (!path || size > LARGEST_FILE_MB * 2 ** 20 || files.length >= MOST_FILES) return false
  changeDraft({ files: [...files, { name, path, size }] })
  return true
}

const LONGEST_SIDE_PX = 1024
const QUALITY = 0.85

async function toDataUrl(file: File): Promise<string | null> {
  const url = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = url
    await image.decode()
    const scale = Math.min(1, LONGEST_SIDE_PX / Math.max(image.width, image.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(image.width * scale)
    canvas.height = Math.round(image.height * scale)
    const page = canvas.getContext('2d')!
    // JPEG has no transparency. Without a white background, transparent parts would turn black and hide dark lines.
    page.fillStyle = 'white'
    page.fillRect(0, 0, canvas.width, canvas.height)
    page.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/jpeg', QUALITY)
  } catch {
    return null
  } finally {
    URL.revokeObjectURL(url)
  }
}
