/*
 * Shows what is attached to the draft: documents with their size, finished pictures, and a grey
 * placeholder for each picture that is still being converted. Documents and finished pictures have
 * a button that writes a shortened list back with changeDraft, and the composer then passes the
 * new draft in again. Placeholders have no such button, since a picture moves from `coming` to
 * `images` only when its conversion ends.
 */
import { FileText, X } from 'lucide-react'
import { fileSize } from '../../../src/shared/file-size.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { PictureButton } from '../../ui/picture-button.tsx'
import { Skeleton } from '../../ui/skeleton.tsx'
import { changeDraft, chatLanguage, useChat } from '../chat-state.ts'
import type { Draft } from '../messages.ts'

const TEXTS = {
  en: {
    remove: (name: string) => `Remove ${name}`,
    removeFile: 'Remove file',
    removeImage: 'Remove image',
    // The place counts from 1, so the picture at index 0 is read out as "Remove image 1".
    removeImageAt: (place: number) => `Remove image ${place}`,
  },
  zh: {
    remove: (name: string) => `移除 ${name}`,
    removeFile: '移除文件',
    removeImage: '移除图片',
    removeImageAt: (place: number) => `移除第 ${place} 张图片`,
  },
}

/** The pictures and documents that will be sent with the next message. */
export function Attachments({ files, images, coming }: Draft) {
  const texts = TEXTS[useChat(chatLanguage)]
  // Documents can use their path as key, because attachDocument doesn't add the same path twice.
  // Pictures are removed by index and not by URL: with the same picture attached twice, comparing
  // URLs would remove both.
  return (
    <div className="flex flex-wrap items-center gap-2 px-3 pt-3">
      {files.map((file) => (
        <span
          key={file.path}
          className="flex h-8 max-w-64 items-center gap-1.5 rounded-md border border-line bg-surface pr-1 pl-2 text-sm text-ink"
        >
          <FileText size={13} aria-hidden className="shrink-0 text-muted" />
          <span className="truncate" title={file.name}>
            {file.name}
          </span>
          <span className="shrink-0 text-faint">{fileSize(file.size)}</span>
          <IconButton
            label={texts.remove(file.name)}
            title={texts.removeFile}
            size="sm"
            icon={<X size={12} />}
            onClick={() => changeDraft({ files: files.filter((other) => other !== file) })}
          />
        </span>
      ))}
      {images.map((url, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be attached twice
        <span key={at} className="group relative">
          <PictureButton url={url} className="max-h-14 max-w-40" />
          <button
            type="button"
            title={texts.removeImage}
            aria-label={texts.removeImageAt(at + 1)}
            onClick={() => changeDraft({ images: images.filter((_, other) => other !== at) })}
            className="absolute -top-1.5 -right-1.5 grid size-4.5 place-items-center rounded-full bg-ink text-surface opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100"
          >
            <X size={11} aria-hidden />
          </button>
        </span>
      ))}
      {coming.map((_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they all look the same
        <Skeleton key={at} className="h-14 w-20" />
      ))}
    </div>
  )
}
