/*
 * Draws the fields for a share's options and writes each change back to the form, without sending
 * anything itself. Values come from the form's store, and where the user has not touched an option
 * the field falls back to the record, then to a default. The name and the note go through the
 * form's own methods, which also keep them as a draft; the other options are set directly in the
 * store. The form reads them all from there when it sends.
 */
import { useStore } from 'zustand'
import type { ShareTarget } from '../../src/shared/contract/share.ts'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { TextArea, TextField } from '../ui/fields/field.tsx'
import { Select } from '../ui/fields/select.tsx'
import { useLanguage } from '../ui/language.ts'
import { SECTION_LABEL } from './notes/notes-words.ts'
import type { ShareForm } from './share-form.ts'
import { expiryChoices } from './share-words.ts'

/**
 * `sameForAll` follows `always` directly in one paragraph, so the English text begins with a space
 * and the Chinese one needs none.
 */
const TEXTS = {
  en: {
    name: 'Your name',
    aboutName: 'How the email introduces you',
    note: 'A note (optional)',
    aboutNote: 'Goes in the email and at the top of the page',
    whatGoes: 'What goes',
    always: 'Summary, action items and follow-ups always.',
    sameForAll: ' Everybody who has it gets the same.',
    transcript: 'Full transcript',
    aboutTranscript: "— other people's words too; off unless you need it",
    verify: 'Ask them to confirm their email before opening',
    expires: 'Link expires',
  },
  zh: {
    name: '你的名字',
    aboutName: '邮件里怎么称呼你',
    note: '留言（可不填）',
    aboutNote: '会写在邮件里和页面顶部',
    whatGoes: '分享哪些内容',
    always: '概述、行动项和后续跟进总会包括在内。',
    sameForAll: '所有收到的人看到的内容都一样。',
    transcript: '完整转写',
    aboutTranscript: '——也包括别人说的话，需要时再打开',
    verify: '对方打开前需要先确认邮箱',
    expires: '链接有效期',
  },
}

interface ShareOptionsProps {
  form: ShareForm
  /**
   * Only a meeting has parts to choose from, so a page gets no check boxes for them.
   */
  kind: ShareTarget['kind']
}

/** The options of a share, such as when its link expires. Notes that were sent by email have no link, so they have fewer. */
export function ShareOptions({ form, kind }: ShareOptionsProps) {
  const { setState } = form.store
  // Without a selector this subscribes to the whole state. `message`, `requireVerify` and `expiry`
  // stay undefined until the user changes them, and must not be filled in from the record here, or
  // the next send would pass them on as changes. A note cleared to '' stays empty, because `??`
  // falls back only on null or undefined.
  const { record, senderName, message, requireVerify, expiry, includeNotes, includeTranscript } = useStore(
    form.store,
  )
  // Also true while nothing is shared yet, so a first share offers all the options.
  const isLink = !record?.notesEmail
  const language = useLanguage()
  const texts = TEXTS[language]
  return (
    <div className="grid grid-cols-1 gap-4">
      <TextField
        label={texts.name}
        placeholder={texts.aboutName}
        value={senderName ?? ''}
        onChange={(event) => form.writeName(event.target.value)}
      />
      <TextArea
        label={texts.note}
        placeholder={texts.aboutNote}
        rows={2}
        value={message ?? record?.message ?? ''}
        onChange={(event) => form.writeMessage(event.target.value)}
      />
      {isLink && kind === 'meeting' && (
        <fieldset>
          <legend className="text-sm font-medium text-ink">{texts.whatGoes}</legend>
          <p className="mt-0.5 mb-1 text-sm text-muted">
            {texts.always}
            {record && texts.sameForAll}
          </p>
          <CheckBox checked={includeNotes} onChange={(isOn) => setState({ includeNotes: isOn })}>
            {SECTION_LABEL.notes[language]}
          </CheckBox>
          <CheckBox checked={includeTranscript} onChange={(isOn) => setState({ includeTranscript: isOn })}>
            {texts.transcript} <span className="text-muted">{texts.aboutTranscript}</span>
          </CheckBox>
        </fieldset>
      )}
      {isLink && (
        <div>
          <CheckBox
            checked={requireVerify ?? record?.requireVerify ?? false}
            onChange={(isOn) => setState({ requireVerify: isOn })}
          >
            {texts.verify}
          </CheckBox>
          <div className="mt-1 flex items-center gap-1">
            <span aria-hidden>{texts.expires}</span>
            <Select
              label={texts.expires}
              quiet
              value={expiry ?? (record?.expiresAt ? 'keep' : 'never')}
              options={expiryChoices(record, language)}
              onChange={(next) => setState({ expiry: next })}
            />
          </div>
        </div>
      )}
    </div>
  )
}
