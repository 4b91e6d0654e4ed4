/*
 * Draws a to-do as a sheet of paper with its due day, its text and its buttons. `PadNote` starts
 * with the bare text on a `Paper` and changes to a full `Note` once it comes near the view. Inside
 * a `Note`, `NoteText` swaps the text for an editor when it is clicked. Clicks and edits go to the
 * functions of the pad together with the to-do, and the result comes back through the props.
 */
import { Bell, Calendar, CalendarClock, Check, X } from 'lucide-react'
import { type ReactNode, type Ref, type RefObject, useEffect, useId, useRef, useState } from 'react'
import type { Todo } from '../../src/shared/contract/todos.ts'
import type { DueBadge } from '../../src/shared/dates/due-dates.ts'
import { todoNow } from '../../src/shared/tasks/todo-now.ts'
import { hasUnsavedText } from '../app/inline-field.tsx'
import { onceNear } from '../ui/behaviour/once-near.ts'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { NOTE_COLORS } from '../ui/note-colors.ts'
import { NoteBox } from './note-box.tsx'
import { noteDue, stickyDate } from './note-dates.ts'
import { editNote, moveNoteToToday, remindOfNote, removeNote, tickOffNote, toggleNote } from './pad.ts'

const TEXTS = {
  en: {
    fromChat: 'via Ombrel',
    toToday: 'Move to today',
    remind: (time: string) => `Remind me at ${time} (moves it off the pad)`,
    notDone: 'Not done after all',
    done: 'Done',
    remove: 'Remove',
    edit: 'Click to edit',
    box: 'Edit the note',
  },
  zh: {
    fromChat: '来自 Ombrel',
    toToday: '挪到今天',
    remind: (time: string) => `${time} 提醒我（便签会从墙上撕下）`,
    notDone: '其实还没完成',
    done: '完成',
    remove: '移除',
    edit: '点击编辑',
    box: '编辑便签',
  },
}

/** A sticky note. With `isBrief`, as on Home, a long text is cut short until the user edits it. */
export function Note({ todo, now, isBrief }: { todo: Todo; now: Date; isBrief?: boolean }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Null without a due day. Otherwise it decides the chip, the paper and which of the buttons for
  // moving and reminding are offered.
  const due = noteDue(todo, now)
  const isDone = todo.doneAt !== undefined
  // The buttons have the same labels on each note, so they point to the text with this id to tell
  // a screen reader which note they act on.
  const textId = useId()
  // A named origin wins over the general mark for the chat. For other notes this is false, and the
  // footer filters it out.
  const from = todo.origin ? `📎 ${todo.origin}` : todo.source === 'chat' && texts.fromChat
  // Without a due date, only this day tells what "morgen" means.
  const written = (!from || !due) && stickyDate(todo.createdAt, now, language)
  return (
    <Paper todo={todo} due={due}>
      <NoteText id={textId} todo={{ ...todo, text: todoNow(todo, now) }} isBrief={isBrief} />
      <footer className="relative mt-auto flex h-8 w-full items-end text-xs text-muted">
        <span title={todo.origin} className="min-w-0 truncate group-focus-within:hidden group-hover:hidden">
          {[written, from].filter(Boolean).join(' · ')}
        </span>
        {/* While the text is being edited, the two marks would look like "save" and "cancel". */}
        <span className="absolute -right-1.5 -bottom-1.5 flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 group-has-[textarea]:hidden">
          {isPast(todo, due) && (
            <IconButton
              size="sm"
              label={texts.toToday}
              aria-describedby={textId}
              icon={<CalendarClock size={14} />}
              onClick={() => moveNoteToToday(todo)}
            />
          )}
          {!isDone && due && !due.overdue && todo.dueTime && (
            <IconButton
              size="sm"
              label={texts.remind(todo.dueTime)}
              aria-describedby={textId}
              icon={<Bell size={14} />}
              onClick={() => void remindOfNote(todo)}
            />
          )}
          <IconButton
            size="sm"
            label={isDone ? texts.notDone : texts.done}
            aria-describedby={textId}
            icon={<Check size={14} />}
            onClick={() => (isBrief ? void tickOffNote(todo) : toggleNote(todo))}
          />
          <IconButton
            size="sm"
            label={texts.remove}
            aria-describedby={textId}
            icon={<X size={14} />}
            onClick={() => void removeNote(todo)}
          />
        </span>
      </footer>
    </Paper>
  )
}

interface PaperProps {
  todo: Todo
  due: DueBadge | null
  /**
   * Lets `PadNote` watch the sheet's position before it has buttons.
   */
  ref?: Ref<HTMLElement>
  children: ReactNode
}

function Paper({ todo, due, ref, children }: PaperProps) {
  const isDone = todo.doneAt !== undefined
  return (
    <article
      ref={ref}
      className={classes(
        'group flex min-h-28 min-w-0 flex-col items-start rounded-lg p-3',
        // Notes that are done or overdue get a paler paper. Their text keeps its colour, so that it stays legible.
        isDone ? 'bg-ink/4' : isPast(todo, due) ? 'border border-line' : NOTE_COLORS[todo.hue],
      )}
    >
      {due && (
        <Chip
          tone={due.overdue && !isDone ? 'danger' : 'neutral'}
          icon={<Calendar size={11} aria-hidden className="shrink-0" />}
          title={[todo.dueDate, todo.dueTime].filter(Boolean).join(' ')}
          className="mb-1.5"
        >
          {due.text}
        </Chip>
      )}
      {children}
    </article>
  )
}

/**
 * Whole days count here, not the time: a note due yesterday has -1 and is past, one due today has
 * 0 and is not. A done note is never past, so it gets neither the outlined paper nor the button
 * that moves it to today.
 */
function isPast({ doneAt }: Todo, due: DueBadge | null): boolean {
  return doneAt === undefined && due !== null && due.days < 0
}

interface PadNoteProps {
  todo: Todo
  now: Date
  /** Whether the note is in view when the pad opens. */
  isAtTop: boolean
  /**
   * Has to hold its element by the time the effect of `PadNote` runs.
   */
  scroller: RefObject<HTMLElement | null>
}

/**
 * A note of the whole pad. Far from the view, it has no buttons yet, which take the most time to draw. It already has its full
 * height, so that the view reaches the end of the pad when the user jumps there.
 */
export function PadNote({ todo, now, isAtTop, scroller }: PadNoteProps) {
  const note = useRef<HTMLElement>(null)
  // Worked out once, at the first drawing. A note with unsaved text starts in full wherever it is,
  // because the bare version has no editor to show that text in.
  const [isNear, setNear] = useState(() => isAtTop || hasUnsavedText(todo.id))
  useEffect(() => {
    // The value returned by `onceNear` serves as the cleanup of the effect. `isNear` never goes
    // back to false, so a note that has been near keeps its buttons and any open editor when it is
    // scrolled away.
    if (!isNear) return onceNear(note.current!, scroller.current!, () => setNear(true))
  }, [isNear, scroller])
  if (isNear) return <Note todo={todo} now={now} />
  // The padding below the text takes the place of the footer, which is equally high. Without it
  // the notes would grow, and the pad would shift, as they come near.
  return (
    <Paper ref={note} todo={todo} due={noteDue(todo, now)}>
      <p className="w-full pb-8 whitespace-pre-wrap wrap-anywhere">{todoNow(todo, now)}</p>
    </Paper>
  )
}

function NoteText({ id, todo, isBrief }: { id: string; todo: Todo; isBrief?: boolean }) {
  const texts = TEXTS[useLanguage()]
  // Opens the editor straight away if typed text is waiting under this id, the same id that
  // `NoteBox` gets below.
  const [isEditing, setEditing] = useState(() => hasUnsavedText(todo.id))
  const look = 'w-full text-left whitespace-pre-wrap wrap-anywhere'

  // Comes before the check for editing, so a done note is plain text and can't be opened for an
  // edit.
  if (todo.doneAt) {
    return (
      <p id={id} className={`${look} text-muted line-through`}>
        {todo.text}
      </p>
    )
  }
  if (!isEditing) {
    return (
      <button
        id={id}
        type="button"
        title={texts.edit}
        onClick={() => setEditing(true)}
        className={`${look} text-ink`}
      >
        <span className={isBrief ? 'line-clamp-5' : ''}>{todo.text}</span>
      </button>
    )
  }
  // The promise of `editNote` is handed on to the field; it gives false when the core refused the
  // edit. The editor stays until the field calls `onClose`.
  return (
    <NoteBox
      id={todo.id}
      label={texts.box}
      text={todo.text}
      onSave={(edit) => editNote(todo, edit)}
      onClose={() => setEditing(false)}
    />
  )
}
