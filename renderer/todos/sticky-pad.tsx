import { ArrowRight, Plus, StickyNote } from 'lucide-react'
import { type RefObject, startTransition, useEffect, useState } from 'react'
import type { Todo } from '../../src/shared/contract/todos.ts'
import { hasUnsavedText } from '../app/inline-field.tsx'
import { useApp } from '../app/store.ts'
import { takeFocus } from '../ui/behaviour/keep-focus.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { ListFailure } from '../ui/list-failure.tsx'
import { NOTE_COLORS } from '../ui/note-colors.ts'
import { TitledSection } from '../ui/titled-section.tsx'
import { Note, PadNote } from './note.tsx'
import { NoteBox } from './note-box.tsx'
import { stripNotes } from './note-dates.ts'
import { addNote, followTodos, loadTodos, usePad } from './pad.ts'

const GRID = 'grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-2.5'
const MOST_COLUMNS = 5
const LEAST_NOTE_PX = 122
/** The heading of the view and of the pad. */
const ABOVE_PAD_PX = 170
/** How many notes the window can show when the pad opens. */
const notesInView = () => MOST_COLUMNS * Math.ceil((innerHeight - ABOVE_PAD_PX) / LEAST_NOTE_PX)
/** A little longer than the browser takes to show the notes in view. */
const DRAW_REST_AFTER_MS = 30
const LAY_OUT_AFTER_MS = 300
/** The look of a button that has its place among the notes. */
const BLANK_NOTE =
  'flex items-center justify-center gap-1.5 rounded-lg border border-dashed border-ink/20 text-muted transition-colors hover:border-ink/40 hover:text-ink'

const TEXTS = {
  en: {
    pad: 'Pad',
    rest: 'The rest live in To-dos.',
    open: 'Open To-dos',
    more: (count: number) => `+${count} more`,
    all: 'All to-dos',
    about: "Things you said you'd do. Tell Ombrel, or jot one here.",
    failed: "Couldn't load your notes.",
    add: 'Add a sticky note',
    first: 'First note',
    what: 'What needs doing?',
    keys: 'Enter to pin · Esc to toss',
  },
  zh: {
    pad: '便签墙',
    rest: '其余的在「待办」里。',
    open: '打开待办',
    more: (count: number) => `还有 ${count} 条`,
    all: '全部待办',
    about: '你说过要做的事。告诉 Ombrel，或者直接记在这里。',
    failed: '没能读取你的便签。',
    add: '贴一张便签',
    first: '第一张便签',
    what: '要做什么？',
    keys: 'Enter 贴上 · Esc 丢掉',
  },
}

/** Shows all of the user's to-dos as sticky notes; `scroller` is the area that scrolls them. */
export function StickyPad({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const todos = usePad((pad) => pad.items)
  const hasFailed = usePad((pad) => pad.hasFailed)
  useEffect(followTodos, [])
  return (todos || hasFailed) && <WholePad todos={todos} scroller={scroller} />
}

/** Shows the most urgent notes, for Home. */
export function StickyStrip() {
  const todos = usePad((pad) => pad.items)
  useEffect(followTodos, [])
  return todos && <Strip todos={todos} />
}

function Strip({ todos }: { todos: Todo[] }) {
  const now = useNow()
  const setView = useApp((app) => app.setView)
  const texts = TEXTS[useLanguage()]
  const { shown, more } = stripNotes(todos, now)
  if (!shown.length) return null
  return (
    <TitledSection label={texts.pad} aside={texts.rest}>
      <div className={GRID}>
        {shown.map((todo) => (
          <Note key={todo.id} todo={todo} now={now} isBrief />
        ))}
        <button
          type="button"
          title={texts.open}
          onClick={() => setView('todos')}
          className={`${BLANK_NOTE} min-h-10`}
        >
          {more > 0 ? texts.more(more) : texts.all}
          <ArrowRight size={13} aria-hidden />
        </button>
      </div>
    </TitledSection>
  )
}

interface WholePadProps {
  /** Null when they could not be loaded; a new note can be written all the same. */
  todos: Todo[] | null
  scroller: RefObject<HTMLElement | null>
}

function WholePad({ todos, scroller }: WholePadProps) {
  const texts = TEXTS[useLanguage()]
  const now = useNow()
  const [inView] = useState(notesInView)
  // The notes out of sight are drawn a moment after those in view.
  const [isWhole, setWhole] = useState(false)
  // Their height isn't needed before the user scrolls, so the browser works it out when the view has opened.
  const [isLaidOut, setLaidOut] = useState(false)
  useEffect(() => {
    const timers = [
      setTimeout(() => startTransition(() => setWhole(true)), DRAW_REST_AFTER_MS),
      setTimeout(() => setLaidOut(true), LAY_OUT_AFTER_MS),
    ]
    return () => timers.forEach(clearTimeout)
  }, [])
  return (
    <TitledSection
      label={texts.pad}
      icon={<StickyNote size={15} aria-hidden className="text-muted" />}
      aside={texts.about}
    >
      {!todos && <ListFailure text={texts.failed} onRetry={loadTodos} />}
      <div className={classes(GRID, !isLaidOut && '*:[content-visibility:auto]')}>
        {(isWhole ? todos : todos?.slice(0, inView))?.map((todo, index) => (
          <PadNote key={todo.id} todo={todo} now={now} isAtTop={index < inView} scroller={scroller} />
        ))}
        <NewNote isFirst={todos?.length === 0} />
      </div>
    </TitledSection>
  )
}

const NEW_NOTE = 'new note'

function NewNote({ isFirst }: { isFirst: boolean }) {
  const [isWriting, setWriting] = useState(() => hasUnsavedText(NEW_NOTE))
  const [hasWritten, setWritten] = useState(false)
  const texts = TEXTS[useLanguage()]
  if (!isWriting) {
    return (
      <button
        // With the keyboard, another note can be written at once. Otherwise, the note just added might get the focus.
        ref={hasWritten ? takeFocus : null}
        type="button"
        title={texts.add}
        onClick={() => setWriting(true)}
        className={`${BLANK_NOTE} min-h-28`}
      >
        <Plus size={16} aria-hidden />
        {isFirst && texts.first}
      </button>
    )
  }
  return (
    <div className={`flex min-h-28 flex-col rounded-lg p-3 ${NOTE_COLORS[0]}`}>
      <NoteBox
        id={NEW_NOTE}
        label={texts.what}
        placeholder={texts.what}
        text=""
        onSave={async ({ text }) => !text.trim() || addNote(text.trim())}
        onClose={() => {
          setWriting(false)
          setWritten(true)
        }}
      />
      <p className="mt-auto pt-2 text-xs text-muted">{texts.keys}</p>
    </div>
  )
}
