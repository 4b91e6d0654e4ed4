// Pictures and documents that go with the next message. Pictures are made small enough to be sent to a model; of a
// document only its place is kept, where the core reads it.

import { ombrel } from '../../ombrel.ts'
import { type Draft, useChat } from '../chat-state.ts'

const MOST = { images: 4, files: 5 }

/** In their order, so that they can be spoken of as the first and the second. */
export async function attachFiles(files: Iterable<File>): Promise<void> {
  for (const file of files) {
    if (isImage(file)) attach('images', await toDataUrl(file))
    else attach('files', documentOf(file))
  }
}

export const isImage = ({ type }: { type: string }) => type.startsWith('image/')

function attach<Kind extends 'images' | 'files'>(kind: Kind, item: Draft[Kind][number] | null): void {
  useChat.setState(({ draft }) => {
    const there = draft[kind] as unknown[]
    return item && there.length < MOST[kind] ? { draft: { ...draft, [kind]: [...there, item] } } : {}
  })
}

function documentOf(file: File) {
  const path = ombrel.wiki.pathForFile(file)
  const isThere = useChat.getState().draft.files.some((other) => other.path === path)
  return path && !isThere ? { name: file.name, path, size: file.size } : null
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
    // What is transparent would turn black, and dark lines on it could not be seen any more.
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
