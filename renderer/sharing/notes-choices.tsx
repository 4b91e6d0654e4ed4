/*
 * Shows and edits what goes into the email with the notes. The choices live in `form.store`: the
 * controls change them there, and `useStore` renders the component again, so it has no state of
 * its own. The parent decides through `isChoosing` between one summary line and the full set of
 * controls. `plan` supplies the language of the notes, against which the chosen one is compared.
 */
import { useStore } from 'zustand'
import type { NotesPlan } from '../../src/shared/contract/sharing.ts'
import { INTERFACE_LANGUAGES, type Texts } from '../../src/shared/interface-language.ts'
import { ownName } from '../../src/shared/languages.ts'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { TextArea } from '../ui/fields/field.tsx'
import { LinkButton } from '../ui/link-button.tsx'
import { Segments } from '../ui/segments.tsx'
import { type NotesForm, SECTION_LABEL, SECTIONS, whatGoes } from './notes-form.ts'

/** Stands after the language in which the notes are written. */
const OF_MEETING: Texts = { en: ' (the meeting’s)', zh: '（会议语言）' }

interface NotesChoicesProps {
  plan: NotesPlan
  form: NotesForm
  /**
   * Only `dialog` has a visible heading and can show the link for more options. The section is
   * labelled for screen readers in both.
   */
  variant: 'card' | 'dialog'
  /** Shows all choices. Without this, one line sums up what is chosen. */
  isChoosing: boolean
  /**
   * Called by the link in the summary line. The controls appear only when the parent then passes
   * `isChoosing` as true.
   */
  onChoose: () => void
  /**
   * The link needs this callback, the `dialog` variant and `isChoosing` together.
   */
  onMoreOptions?: () => void
}

/** Lets the user choose the parts and the language of the e-mail, and add a note of their own. */
export function NotesChoices({
  plan,
  form,
  variant,
  isChoosing,
  onChoose,
  onMoreOptions,
}: NotesChoicesProps) {
  const { sections, lang, copyToSelf, note } = useStore(form.store)
  // Choosing the notes' own language again takes away both the "(translated)" mark and the
  // explanation below the controls.
  const isTranslated = lang !== plan.lang

  if (!isChoosing) {
    // There are two or three parts: what goes, the language, and the copy if it's wanted. With
    // another language and a copy, the line ends in "(translated) · a copy to you · Change". The
    // user's own note isn't mentioned here.
    const parts = [
      whatGoes(sections),
      `${ownName(lang)}${isTranslated ? ' (translated)' : ''}`,
      ...(copyToSelf ? ['a copy to you'] : []),
    ]
    return (
      <p className="text-sm text-muted">
        {parts.join(' · ')} · <LinkButton onClick={onChoose}>Change</LinkButton>
      </p>
    )
  }
  // Each section's box copies `sections` before it replaces one key. The store merges only the top
  // level, so setting `sections` to the changed key alone would lose the other choices. `lang` and
  // `copyToSelf` are top-level values and can be set directly, while the note goes through
  // `form.writeNote`.
  return (
    <section aria-label="What they get" className="grid gap-3">
      <div>
        {variant === 'dialog' && <h3 className="mb-1 text-sm font-medium text-ink">What they get</h3>}
        <div className="flex flex-wrap gap-x-4">
          {SECTIONS.map((name) => (
            <CheckBox
              key={name}
              checked={sections[name]}
              onChange={(isOn) => form.store.setState({ sections: { ...sections, [name]: isOn } })}
            >
              {SECTION_LABEL[name]}
            </CheckBox>
          ))}
        </div>
      </div>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="flex items-center gap-2">
          <span className="text-muted">Email in</span>
          <Segments
            label="Email in"
            value={lang}
            options={INTERFACE_LANGUAGES.map((value) => ({
              value,
              label: `${ownName(value)}${plan.lang === value ? OF_MEETING[value] : ''}`,
            }))}
            onChange={(next) => form.store.setState({ lang: next })}
          />
        </div>
        <CheckBox checked={copyToSelf} onChange={(isOn) => form.store.setState({ copyToSelf: isOn })}>
          Send me a copy
        </CheckBox>
      </div>
      {isTranslated && (
        <p className="text-sm text-muted">
          The notes are translated into {ownName(lang)} when they go — names, numbers and dates stay as
          written.
        </p>
      )}
      <TextArea
        label="A note"
        hideLabel
        rows={2}
        placeholder="Add a note (optional) — Thanks all, notes below."
        value={note}
        onChange={(event) => form.writeNote(event.target.value)}
      />
      <p className="text-sm text-muted">
        Everything goes in the email itself — nothing is put on a web page. Replies come to you.
        {onMoreOptions && variant === 'dialog' && (
          <>
            {' '}
            <LinkButton onClick={onMoreOptions}>More options</LinkButton>
          </>
        )}
      </p>
    </section>
  )
}
