/*
 * Edits the choices held in a form's store, so this component keeps no state of its own. Folded,
 * it gives a single line of what is chosen with a link that asks the parent to unfold it;
 * unfolded, it shows the controls. Ticks, language and copy are written straight to the store,
 * while the note goes through the form's own method, which limits its length and remembers it.
 * Each change comes back through the store subscription and redraws both the controls and the hint
 * about translation.
 */
import { useStore } from 'zustand'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import { languageOfCode, type Texts } from '../../../src/shared/interface-language.ts'
import { MAIL_LANGS, ownName } from '../../../src/shared/languages.ts'
import { CheckBox } from '../../ui/fields/check-box.tsx'
import { TextArea } from '../../ui/fields/field.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import type { NotesForm } from './notes-form.ts'
import { SECTION_LABEL, SECTIONS, whatGoes } from './notes-words.ts'

/** Stands after the language in which the notes are written. A Chinese window says it in Chinese whatever that language is. */
const OF_MEETING: Texts = { en: ' (the meeting’s)', zh: '（会议语言）' }

/**
 * Both languages need the same keys, because the component picks one set by the window's language
 * and reads it without a fallback.
 */
const TEXTS = {
  en: {
    translated: ' (translated)',
    copyToYou: 'a copy to you',
    change: 'Change',
    whatTheyGet: 'What they get',
    emailIn: 'Email in',
    copyToSelf: 'Send me a copy',
    // Takes the code of the chosen language, and is shown only while that differs from the
    // language of the plan.
    willTranslate: (to: string) =>
      `The notes are translated into ${ownName(to)} when they go — names, numbers and dates stay as written.`,
    note: 'A note',
    noteHint: 'Add a note (optional) — Thanks all, notes below.',
    onlyEmail: 'Everything goes in the email itself — nothing is put on a web page. Replies come to you.',
    moreOptions: 'More options',
  },
  zh: {
    translated: '（翻译）',
    copyToYou: '抄送你一份',
    change: '更改',
    whatTheyGet: '对方会收到',
    emailIn: '邮件语言',
    copyToSelf: '也发给我一份',
    // English gets its Chinese name here; other languages appear under their own name.
    willTranslate: (to: string) =>
      `发送时会译成${to === 'en' ? '英文' : ownName(to)}，人名、数字和日期保持原样。`,
    note: '留言',
    noteHint: '写句留言（可不填）——谢谢大家，纪要见下方。',
    onlyEmail: '内容都写在邮件里，不会放到网页上。回复会直接发给你。',
    moreOptions: '更多选项',
  },
}

interface NotesChoicesProps {
  plan: NotesPlan
  form: NotesForm
  /**
   * Only the dialog shows the heading and can show the link to more options; in a card the section
   * still carries the heading's text as its aria-label.
   */
  variant: 'card' | 'dialog'
  /** Shows all choices. Without this, one line sums up what is chosen. */
  isChoosing: boolean
  onChoose: () => void
  /**
   * Without this callback the link is left out, even in a dialog.
   */
  onMoreOptions?: () => void
}

/** Lets the user choose the parts and the language of the email, and add a note of their own. */
export function NotesChoices({
  plan,
  form,
  variant,
  isChoosing,
  onChoose,
  onMoreOptions,
}: NotesChoicesProps) {
  // Subscribes to the whole store, so this redraws on changes to other fields too, such as the
  // recipients.
  const { sections, lang, copyToSelf, note } = useStore(form.store)
  // A new form starts with the plan's language, so this is false until the user picks another one.
  const isTranslated = lang !== plan.lang
  const language = useLanguage()
  const texts = TEXTS[language]

  if (!isChoosing) {
    // The copy is spread in as zero or one item, so leaving it out adds no stray separator to the
    // joined line.
    const parts = [
      whatGoes(sections, language),
      `${ownName(lang)}${isTranslated ? texts.translated : ''}`,
      ...(copyToSelf ? [texts.copyToYou] : []),
    ]
    return (
      <p className="text-sm text-muted">
        {parts.join(' · ')} · <LinkButton onClick={onChoose}>{texts.change}</LinkButton>
      </p>
    )
  }
  // The store merges only the top level, so a tick must copy the other sections or they would be
  // lost. The language list starts with the meeting's own language, and the Set drops its second
  // entry if the mail languages contain it too. The mark after that entry is in Chinese in a
  // Chinese window, and otherwise follows the entry's language.
  return (
    <section aria-label={texts.whatTheyGet} className="grid gap-3">
      <div>
        {variant === 'dialog' && <h3 className="mb-1 text-sm font-medium text-ink">{texts.whatTheyGet}</h3>}
        <div className="flex flex-wrap gap-x-4">
          {SECTIONS.map((name) => (
            <CheckBox
              key={name}
              checked={sections[name]}
              onChange={(isOn) => form.store.setState({ sections: { ...sections, [name]: isOn } })}
            >
              {SECTION_LABEL[name][language]}
            </CheckBox>
          ))}
        </div>
      </div>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="flex items-center gap-2">
          <span className="text-muted">{texts.emailIn}</span>
          <Select
            label={texts.emailIn}
            value={lang}
            options={[...new Set([plan.lang, ...MAIL_LANGS])].map((value) => ({
              value,
              label: `${ownName(value)}${plan.lang === value ? OF_MEETING[language === 'zh' ? language : languageOfCode(value)] : ''}`,
            }))}
            onChange={(next) => form.store.setState({ lang: next })}
          />
        </div>
        <CheckBox checked={copyToSelf} onChange={(isOn) => form.store.setState({ copyToSelf: isOn })}>
          {texts.copyToSelf}
        </CheckBox>
      </div>
      {isTranslated && <p className="text-sm text-muted">{texts.willTranslate(lang)}</p>}
      <TextArea
        label={texts.note}
        hideLabel
        rows={2}
        placeholder={texts.noteHint}
        value={note}
        onChange={(event) => form.writeNote(event.target.value)}
      />
      <p className="text-sm text-muted">
        {texts.onlyEmail}
        {onMoreOptions && variant === 'dialog' && (
          <>
            {' '}
            <LinkButton onClick={onMoreOptions}>{texts.moreOptions}</LinkButton>
          </>
        )}
      </p>
    </section>
  )
}
