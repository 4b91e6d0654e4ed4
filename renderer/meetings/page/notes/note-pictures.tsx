/*
 * Shows one element for each picture path in the notes: a skeleton while it loads, then the
 * picture, or a chip if it can't be had. Each `NotePicture` asks the core for its own URL, so a
 * slow or missing picture doesn't hold up the others.
 */
import { useEffect, useState } from 'react'
import { textIn } from '../../../../src/shared/interface-language.ts'
import { takeAnswer } from '../../../app/late-answers.ts'
import { ombrel } from '../../../ombrel.ts'
import { Chip } from '../../../ui/chip.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { PictureButton } from '../../../ui/picture-button.tsx'
import { Skeleton } from '../../../ui/skeleton.tsx'
import { usePage } from '../page-state.ts'

/** Shows the pictures that the user has put into the notes. */
export function NotePictures({ paths }: { paths: string[] }) {
  // The core needs the meeting's id along with a path, so nothing is shown before the page has
  // one.
  const id = usePage((page) => page.id)
  if (!id || paths.length === 0) return null
  return (
    <div className="mt-3 flex flex-wrap items-start gap-2">
      {paths.map((path) => (
        <NotePicture key={path} meetingId={id} path={path} />
      ))}
    </div>
  )
}

function NotePicture({ meetingId, path }: { meetingId: string; path: string }) {
  const language = useLanguage()
  /** Null if the picture is missing; undefined while it is being loaded. */
  const [url, setUrl] = useState<string | null>()

  // A failed request is stored as null. What `takeAnswer` returns is the cleanup, which runs
  // before another picture is requested and when this one goes away.
  useEffect(() => {
    const picture = ombrel.recording.noteImage(meetingId, path)
    return takeAnswer(picture, setUrl, () => setUrl(null))
  }, [meetingId, path])

  // Has to tell undefined from null: a check for any empty value would leave the skeleton standing
  // for a missing picture.
  if (url === undefined) return <Skeleton className="h-48 w-72" />
  return url === null ? (
    <Chip>{textIn(language, { en: 'Picture missing', zh: '图片不见了' })}</Chip>
  ) : (
    <PictureButton url={url} className="max-h-48 max-w-full" />
  )
}
