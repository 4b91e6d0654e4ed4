/*
 * Shows one suggestion as a form, with the reasons for doubt above the fields. Title and time live
 * in the dialog as a draft and leave it only on submit, through confirmActionDialog. That function
 * takes the rest of the suggestion from `edited` in the store, so the prop must be that same
 * suggestion. Closing the dialog drops the draft and leaves the card as it was.
 */
import { useState } from 'react'
import type { LiveActionSuggestion } from '../../../src/shared/contract/live-actions.ts'
import { BETWEEN_NAMES, type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { speakerBefore } from '../../../src/shared/meetings/display-speaker.ts'
import { Button } from '../../ui/button.tsx'
import { TextField } from '../../ui/fields/field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { ActionIcon } from './action-icon.tsx'
import { closeActionDialog, confirmActionDialog, proposedWhen } from './suggested-actions.ts'

/**
 * The submit button sits in the footer, outside the form element. This id connects the two;
 * without it, the button would submit nothing.
 */
const FORM = 'take-action'

const TEXTS = {
  en: {
    title: 'Take action',
    cancel: 'Cancel',
    run: 'Run',
    what: 'What',
    when: 'When',
    noInvitation: 'Sets a reminder + sticky for now — the calendar invite stays yours to send.',
    misheard: (terms: string) => `Not sure about: ${terms} — speech recognition may have misheard a name.`,
    unclear: "Couldn't tell if this one is yours — run it only if it is.",
    they: 'They',
    promised: (who: string) => `${who} promised this to you — Ombrel will remind you to check it landed.`,
  },
  zh: {
    title: '处理这件事',
    cancel: '取消',
    run: '确定',
    what: '什么事',
    when: '时间',
    noInvitation: '现在会设一个提醒和待办——日历邀请还要你自己发。',
    misheard: (terms: string) => `不太确定：${terms}——语音识别可能听错了名字。`,
    unclear: '没听出这件事是不是你的——是你的再确定。',
    they: '对方',
    promised: (who: string) => `${who}答应了你这件事——Ombrel 会提醒你看看有没有办好。`,
  },
}

/** Lets the user correct a suggestion before they accept it. */
export function ActionDialog({ suggestion }: { suggestion: LiveActionSuggestion }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Takes the prop only on the first render. Another suggestion needs a new mount, which the key
  // in ActionCards brings about.
  const [title, setTitle] = useState(suggestion.title)
  // Passed as a function so that the clock is read once, not on each render. The result, such as
  // "2026-10-12T09:00", is in the form a datetime-local field takes; an empty text leaves the
  // field blank.
  const [when, setWhen] = useState(() => proposedWhen(suggestion))
  return (
    <Dialog
      open
      onClose={closeActionDialog}
      title={texts.title}
      description={
        <span className="line-clamp-2 wrap-anywhere" title={suggestion.sourceText}>
          <span className="mr-1.5 inline-flex align-[-1px]">
            <ActionIcon type={suggestion.type} />
          </span>
          {speakerBefore(suggestion.speaker, language)}
          {textIn(language, { en: `“${suggestion.sourceText}”`, zh: `「${suggestion.sourceText}」` })}
        </span>
      }
      footer={
        <>
          <Button variant="quiet" onClick={closeActionDialog}>
            {texts.cancel}
          </Button>
          <Button type="submit" form={FORM} variant="primary">
            {texts.run}
          </Button>
        </>
      }
    >
      <form
        id={FORM}
        className="grid gap-3"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault()
          confirmActionDialog(title, when)
        }}
      >
        {doubtsOf(suggestion, language).map((doubt) => (
          <p key={doubt} className="text-sm text-pretty wrap-anywhere text-muted">
            {doubt}
          </p>
        ))}
        <TextField label={texts.what} value={title} onChange={(event) => setTitle(event.target.value)} />
        <TextField
          label={texts.when}
          type="datetime-local"
          value={when}
          onChange={(event) => setWhen(event.target.value)}
          hint={suggestion.type === 'meeting' && texts.noInvitation}
        />
      </form>
    </Dialog>
  )
}

/**
 * An uncertain term and an unclear owner give two notes, a clear reminder of the user's own gives
 * none. The notes serve as React keys, so no two may be the same.
 */
function doubtsOf(
  { uncertainTerms, owner, speaker }: LiveActionSuggestion,
  language: InterfaceLanguage,
): string[] {
  const { misheard, unclear, they, promised } = TEXTS[language]
  const doubts: string[] = []
  if (uncertainTerms.length > 0) doubts.push(misheard(uncertainTerms.join(BETWEEN_NAMES[language])))
  if (owner === 'unclear') doubts.push(unclear)
  // "Them" is a placeholder and would not fit the sentence: it becomes "They promised this to
  // you", while a known name is used as it is.
  if (owner === 'other') doubts.push(promised(speaker === 'Them' ? they : speaker))
  return doubts
}
