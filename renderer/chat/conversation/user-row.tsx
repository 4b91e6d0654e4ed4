// A message of the user in the conversation, with its files and pictures.

import { Clock, FileText } from 'lucide-react'
import { useEffect, useState } from 'react'
import { readAskedElsewhere } from '../../../src/shared/chat/asked-elsewhere.ts'
import type { ChatAttachment } from '../../../src/shared/contract/bot-chat.ts'
import { googleCommand, wordsOfCommand } from '../../../src/shared/google-setup.ts'
import { CopyIconButton } from '../../app/copy-button.tsx'
import { takeAnswer } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { PictureButton } from '../../ui/picture-button.tsx'
import { Skeleton } from '../../ui/skeleton.tsx'
import type { ChatRow } from '../messages.ts'
import { Time } from './message-actions.tsx'
import { SystemLine } from './system-line.tsx'

const TEXTS = {
  en: { you: 'You:', less: 'Show less', all: 'Show all' },
  zh: { you: '你：', less: '收起', all: '展开全文' },
}

/**
 * The bubble comes first in the markup, and the reversed row puts it at the right edge, with time
 * and copy button to its left. These two are only made transparent, not removed, so the bubble
 * doesn't shift on hover and the copy button can still be reached with the keyboard, which then
 * shows it. `waiting` is a finished text, shown beneath, and can appear together with `problem`.
 */
export function UserRow({ row, waiting }: { row: ChatRow; waiting?: string }) {
  const { ts, files, problem } = row
  // If nothing can be split off, the whole content is the question and `place` stays undefined.
  // The command is looked for in `question`, so a place in front of it doesn't get in the way.
  const { place, question } = readAskedElsewhere(row.content) ?? { question: row.content }
  const language = useLanguage()
  const texts = TEXTS[language]
  // The resulting `content` is both shown and copied, so the copy button gives the readable words
  // of a command and leaves out the place.
  const command = googleCommand(question)
  // Until the core has carried out a command, its row still holds it as typed.
  const content = command ? wordsOfCommand(command)[language] : question
  return (
    <div className="group">
      <span className="sr-only">{texts.you}</span>
      <div className="flex flex-row-reverse items-center gap-1">
        <div className="max-w-[min(80%,34rem)] min-w-0 rounded-xl bg-canvas px-3.5 py-2 dark:bg-card">
          {files && files.length > 0 && <FileNames files={files} />}
          <Pictures row={row} />
          {place && <p className="mb-1 text-sm text-muted first-letter:uppercase">{place}</p>}
          <OwnWords text={content} />
        </div>
        <span className="flex shrink-0 items-center opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
          <Time ts={ts} />
          <CopyIconButton isAlwaysVisible getText={() => content} />
        </span>
      </div>
      {waiting && (
        <p className="mt-1.5 flex items-center justify-end gap-1.5 text-sm text-muted">
          <Clock size={12} aria-hidden className="shrink-0" />
          {waiting}
        </p>
      )}
      {problem && (
        <div className="mt-5">
          <SystemLine>{problem}</SystemLine>
        </div>
      )}
    </div>
  )
}

/**
 * Both limits are exclusive: 1200 characters in 16 lines still show in full, while 1201 characters
 * or 17 lines are shortened.
 */
const LONG_CHARS = 1200
const LONG_LINES = 16

/** The text of the message. A long one, for instance a pasted page, is shortened until the user opens it. */
function OwnWords({ text }: { text: string }) {
  const [isOpen, setOpen] = useState(false)
  const texts = TEXTS[useLanguage()]
  // Only typed line breaks count as lines here, not wrapped ones. The character limit therefore
  // catches a long paragraph without breaks, and the line limit a long list of short lines.
  const isLong = text.length > LONG_CHARS || text.split('\n').length > LONG_LINES
  return (
    <>
      <p
        className={classes(
          'text-read wrap-anywhere whitespace-pre-wrap text-ink select-text',
          isLong && !isOpen && 'line-clamp-6',
        )}
      >
        {text}
      </p>
      {isLong && (
        <Button
          variant="quiet"
          size="sm"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="relative -left-2 mt-1"
        >
          {isOpen ? texts.less : texts.all}
        </Button>
      )}
    </>
  )
}

/**
 * Keyed by path, because two files from different folders may have the same name. The caller
 * leaves the list out when there are no files, so its margin never appears alone.
 */
function FileNames({ files }: { files: ChatAttachment[] }) {
  return (
    <ul className="mb-1.5 flex flex-wrap gap-1.5">
      {files.map(({ name, path }) => (
        <li
          key={path}
          title={name}
          className="flex h-6 max-w-60 min-w-0 items-center gap-1.5 rounded-md bg-card px-2 text-sm text-muted dark:bg-ink/8"
        >
          <FileText size={12} aria-hidden className="shrink-0" />
          <span className="truncate">{name}</span>
        </li>
      ))}
    </ul>
  )
}

function Pictures({ row: { ts, images, hasImages } }: { row: ChatRow }) {
  // Null means that no answer has come yet, an empty list that there is nothing to show. The
  // placeholder depends on this difference.
  const [fetched, setFetched] = useState<string[] | null>(null)
  // Pictures are asked for only when the row says it has some but doesn't carry them. An empty
  // `images` list counts as carried, so it starts no request.
  const isMissing = hasImages === true && !images
  // What `takeAnswer` returns goes back to React as the cleanup of the effect. A failed request
  // sets an empty list, which ends the placeholder and leaves the message without pictures.
  useEffect(() => {
    if (!isMissing) return
    return takeAnswer(ombrel.bot.images(ts), setFetched, () => setFetched([]))
  }, [ts, isMissing])

  if (isMissing && !fetched) return <Skeleton className="mb-1.5 h-28 w-40" />
  // Pictures on the row win over fetched ones.
  const shown = images ?? fetched ?? []
  if (shown.length === 0) return null
  return (
    <div className="mb-1.5 flex flex-wrap gap-1.5">
      {shown.map((url, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a message may have the same picture twice
        <PictureButton key={at} url={url} className="h-28 max-w-full object-contain" />
      ))}
    </div>
  )
}
