import { ChevronRight, Trash2 } from 'lucide-react'
import { type MouseEvent, memo, useEffect, useId, useLayoutEffect, useRef } from 'react'
import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { counted } from '../../../src/shared/counts.ts'
import { calendarDateIn, shortDateIn, timeSpan } from '../../../src/shared/dates/day-labels.ts'
import { BETWEEN_NAMES, textIn } from '../../../src/shared/interface-language.ts'
import { languageName } from '../../../src/shared/languages.ts'
import { isLiveStatus } from '../../../src/shared/meetings/meeting-status.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { soughtPart } from '../../../src/shared/words/searchable.ts'
import { useApp } from '../../app/store.ts'
import { StopSharingChoice } from '../../sharing/stop-sharing-choice.tsx'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { DELETION_TEXTS } from '../deletion-texts.ts'
import { deleteMeeting, useMeetings } from '../known-meetings.ts'
import { Marked } from './marked.tsx'
import { badges, liveWord, meetingDuration, notSharedYet } from './row-facts.ts'

const TEXTS = {
  en: {
    transcribed: 'Transcribed as ',
    delete: 'Delete meeting',
    send: (invited: number) => `Send the notes to the ${counted(invited, 'person', 'people')} in the invite`,
    notShared: 'Not shared yet',
    cancel: 'Cancel',
  },
  zh: {
    transcribed: '转写语言：',
    delete: '删除会议',
    send: (invited: number) => `把会议纪要发给受邀的 ${invited} 个人`,
    notShared: '还没分享',
    cancel: '取消',
  },
}

/** Chinese needs more room for "12月29日" and "1 小时 25 分". */
const WIDTHS = { en: { date: 'w-11', duration: 'w-13' }, zh: { date: 'w-14', duration: 'w-18' } }

interface MeetingRowProps {
  meeting: MeetingListItem
  /** The part of the transcript or summary that contains the searched words. */
  snippet?: string
  /** What is marked in the row, as `asSearched` returns it. Empty without a search. */
  sought: string
  onOpen: (id: string) => void
}

export const MeetingRow = memo(function MeetingRow({ meeting, snippet, sought, onOpen }: MeetingRowProps) {
  const isAskedToDelete = useMeetings((known) => known.askedToDelete === meeting.id)
  const interfaceLanguage = useLanguage()
  const texts = TEXTS[interfaceLanguage]
  const widths = WIDTHS[interfaceLanguage]
  const opener = useRef<HTMLButtonElement>(null)
  const titleId = useId()
  useLayoutEffect(() => {
    if (useMeetings.getState().returnTo !== meeting.id) return
    useMeetings.setState({ returnTo: null })
    takeFocus(opener.current)
  }, [meeting.id])
  if (isAskedToDelete) return <DeleteQuestion {...meeting} />

  const names = meeting.participants.join(BETWEEN_NAMES[interfaceLanguage])
  const isFoundByName = soughtPart([names], sought) !== ''
  const detail = snippet ?? ((!isFoundByName && meeting.preview) || names)
  const { language } = meeting
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the title is a button, and pressing its keys arrives here as a click
    <li
      onClick={() => onOpen(meeting.id)}
      className="group relative flex min-h-13 items-center gap-3 rounded-md px-3 py-1.5 hover:bg-ink/4"
    >
      <span className={classes('shrink-0 text-sm text-faint tabular-nums', widths.date)}>
        {/* What was found in texts is of any year, and has no month and year above it. */}
        {(snippet === undefined ? shortDateIn : calendarDateIn)(interfaceLanguage, meeting.startedAt)}
        <br />
        {timeSpan(meeting.startedAt)}
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-x-2 gap-y-1 max-sm:flex-wrap">
          <button
            ref={opener}
            id={titleId}
            type="button"
            className="min-w-0 truncate text-left font-medium text-ink outline-none after:absolute after:inset-0 after:rounded-md focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-ink/55"
          >
            <Marked text={shownTitle(meeting.title, interfaceLanguage)} sought={sought} />
          </button>
          <Badges meeting={meeting} />
        </div>
        {detail && (
          // The searched words are in the middle of a snippet, so it gets two lines.
          <p className={classes('text-sm text-muted', snippet ? 'line-clamp-2' : 'truncate')}>
            <Marked text={detail} sought={sought} />
          </p>
        )}
      </div>
      {language && (
        <Chip
          title={texts.transcribed + languageName(language, interfaceLanguage)}
          className="relative max-sm:hidden"
        >
          {textIn(interfaceLanguage, { en: language.toUpperCase(), zh: languageName(language, 'zh') })}
        </Chip>
      )}
      <span
        className={classes(
          'shrink-0 text-right text-sm text-faint tabular-nums max-sm:hidden',
          widths.duration,
        )}
      >
        {meetingDuration(meeting.startedAt, meeting.endedAt, interfaceLanguage)}
      </span>
      <span className="flex shrink-0 items-center gap-1">
        <IconButton
          label={texts.delete}
          aria-describedby={titleId}
          size="sm"
          icon={<Trash2 size={14} />}
          onClick={withoutOpening(() => useMeetings.setState({ askedToDelete: meeting.id }))}
          className="relative opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
        />
        <ChevronRight size={14} aria-hidden className="text-faint" />
      </span>
    </li>
  )
})

function Badges({ meeting }: { meeting: MeetingListItem }) {
  const openMeetingShare = useApp((app) => app.openMeetingShare)
  const { id, status, invited } = meeting
  const language = useLanguage()
  const { send, notShared } = TEXTS[language]
  return (
    <>
      {isLiveStatus(status) && <Chip tone="accent">● {liveWord(status, language)}</Chip>}
      {badges(meeting, language).map(({ text, title }) => (
        <Chip key={text} title={title} className="relative shrink-0">
          {text}
        </Chip>
      ))}
      {notSharedYet(meeting) && (
        <Button
          size="sm"
          title={send(invited!)}
          onClick={withoutOpening(() => openMeetingShare(id))}
          className="relative"
        >
          {notShared}
        </Button>
      )}
    </>
  )
}

/** Handles the click on a button in the row, which would otherwise open the meeting too. */
function withoutOpening(act: () => void) {
  return (event: MouseEvent) => {
    event.stopPropagation()
    act()
  }
}

function DeleteQuestion({ id, title }: MeetingListItem) {
  const isDeletingAny = useMeetings((known) => known.deleting !== null)
  const isDeleting = useMeetings((known) => known.deleting === id)
  const language = useLanguage()
  const { question, consequence, deleting, confirm } = DELETION_TEXTS[language]
  const cancel = useRef<HTMLButtonElement>(null)
  const titleId = useId()
  useEffect(() => cancel.current?.focus(), [])
  const close = () => useMeetings.setState({ askedToDelete: null })
  return (
    // The end of the row stays empty, where the delete button was: a double click on it must not confirm the deletion.
    <li
      onKeyDown={({ key }) => key === 'Escape' && !isDeletingAny && close()}
      className="flex min-h-13 flex-wrap items-center gap-x-4 gap-y-2 rounded-md bg-danger/6 py-1.5 pr-17 pl-3"
    >
      <div className="min-w-60 flex-1">
        <p id={titleId} className="truncate text-muted">
          {shownTitle(title, language)}
        </p>
        <p className="text-muted">
          <strong className="font-medium text-ink">{question}</strong>
          {textIn(language, { en: ' ', zh: '' })}
          {consequence}
        </p>
        <StopSharingChoice target={{ kind: 'meeting', id }} disabled={isDeletingAny} />
      </div>
      <div className="flex gap-2">
        <Button ref={cancel} variant="quiet" disabled={isDeletingAny} onClick={close}>
          {TEXTS[language].cancel}
        </Button>
        <Button
          variant="danger"
          aria-describedby={titleId}
          busy={isDeleting}
          disabled={isDeletingAny}
          onClick={() => void deleteMeeting(id)}
        >
          {isDeleting ? deleting : confirm}
        </Button>
      </div>
    </li>
  )
}
