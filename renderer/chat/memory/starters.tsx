/*
 * Offers quick ways to add memories while the user has few of them. The number of known memories
 * decides whether the section appears, and the state of the Google connection whether that row is
 * among the suggestions. Importing files is started from here, whereas focusing the field and
 * closing the drawer are left to the drawer through `onTell` and `onLeave`.
 */
import { ArrowRight, CalendarDays, FilePlus, type LucideIcon, PenLine } from 'lucide-react'
import { useConnectionState } from '../../app/connection-state.ts'
import { setUpGoogle } from '../../google/set-up-google.ts'
import { ombrel } from '../../ombrel.ts'
import { useLanguage } from '../../ui/language.ts'
import { IMPORT, importFiles } from './import-files.ts'
import { useMemories } from './known-memories.ts'

/** With fewer memories than this, Ombrel shows how to add some. */
export const STARTER_UNDER = 5

/**
 * The labels for files are taken from `IMPORT`, so they match the import button at the top of the
 * drawer.
 */
const TEXTS = {
  en: {
    title: 'Set up memory faster',
    why: 'The more Ombrel knows, the better it helps.',
    files: { label: IMPORT.en, hint: 'résumé, bio, notes' },
    google: { label: 'Connect Google Calendar & Mail', hint: 'meetings and people you work with' },
    tell: { label: 'Tell Ombrel about yourself', hint: 'type it below' },
  },
  zh: {
    title: '让记忆更快起步',
    why: 'Ombrel 知道得越多，帮得越准。',
    files: { label: IMPORT.zh, hint: '简历、介绍、笔记' },
    google: { label: '连上 Google 日历和邮件', hint: '认识你的会议和联系人' },
    tell: { label: '用一句话介绍自己', hint: '在下面输入即可' },
  },
}

interface StartersProps {
  /** Moves the focus to the field below. */
  onTell: () => void
  /** Closes the drawer. */
  onLeave: () => void
}

/** Suggestions for users with few memories: add files, connect Google, or type something in the field below. */
export function Starters({ onTell, onLeave }: StartersProps) {
  // All hooks have to run before the early return below, since React needs them in the same order
  // on each render.
  const texts = TEXTS[useLanguage()]
  // Null means that the memories haven't loaded, and then nothing shows, so that users with many
  // memories don't see the suggestions flash up. Four memories still show them, five don't.
  const isNeeded = useMemories(({ items }) => items !== null && items.length < STARTER_UNDER)
  const google = useConnectionState(ombrel.google.status)
  if (!isNeeded) return null

  // Closes the drawer first and then starts the setup, without waiting for its result.
  function connectGoogle() {
    onLeave()
    void setUpGoogle()
  }

  // The Google row also shows while the connection state is unknown, because only `signedIn` hides
  // it.
  return (
    <section aria-label={texts.title} className="mb-6">
      <h3 className="font-semibold text-ink">{texts.title}</h3>
      <p className="mt-0.5 text-muted">{texts.why}</p>
      <div className="mt-3 overflow-hidden rounded-lg border border-line bg-card shadow-card">
        <StarterRow icon={FilePlus} {...texts.files} onClick={() => void importFiles()} />
        {!google?.signedIn && <StarterRow icon={CalendarDays} {...texts.google} onClick={connectGoogle} />}
        <StarterRow icon={PenLine} {...texts.tell} onClick={onTell} />
      </div>
    </section>
  )
}

/**
 * One suggestion as a button across the full width; the line between rows is left out above the
 * first.
 */
function StarterRow({
  icon: Icon,
  label,
  hint,
  onClick,
}: {
  /**
   * Renamed to `Icon` when taken from the props, because JSX reads a lower-case tag as an HTML
   * element.
   */
  icon: LucideIcon
  label: string
  hint: string
  onClick: () => void
}) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex w-full items-center gap-3 border-t border-line px-3.5 py-2.5 text-left transition-colors first:border-t-0 hover:bg-ink/4 active:bg-ink/8"
    >
      <Icon size={16} aria-hidden className="shrink-0 text-muted" />
      <span className="min-w-0 flex-1">
        <span className="block font-medium text-ink">{label}</span>
        <span className="block text-sm text-muted">{hint}</span>
      </span>
      <ArrowRight size={14} aria-hidden className="shrink-0 text-faint" />
    </button>
  )
}
