/*
 * Builds the setup dialog from fields that each read and write the setup store themselves, so
 * SetupModal hands them no values. Mounting it runs openSetup, which clears the old error and asks
 * for the default language and the wikis. The title drives followHabits, whose answer may change
 * the type and the main language shown in the other rows. Enter in the title and the button in the
 * footer both lead to startMeeting.
 */
import { useEffect, useLayoutEffect } from 'react'
import { UNTITLED_MEETING } from '../../../src/shared/meetings/meeting-titles.ts'
import { MEETING_TYPE_LABELS, MEETING_TYPES } from '../../../src/shared/meetings/meeting-type-labels.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { useServiceProblem } from '../../app/service-problem.ts'
import { useApp } from '../../app/store.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { Choice } from '../../ui/fields/choice.tsx'
import { TextField } from '../../ui/fields/field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { DocumentsField } from './documents-field.tsx'
import { KnowledgeField } from './knowledge-field.tsx'
import { LanguagesField, SummaryLanguageField } from './language-fields.tsx'
import { followHabits, openSetup, pickType, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'
import { startMeeting } from './start-meeting.ts'

const TEXTS = {
  en: {
    heading: 'Start meeting notes',
    title: 'Title',
    style: 'Summary style',
    start: 'Start meeting',
    starting: 'Starting…',
  },
  zh: {
    heading: '开始记录会议',
    title: '标题',
    style: '纪要样式',
    start: '开始会议',
    starting: '正在开始…',
  },
}

/** The dialog in which the user sets up a recording and starts it. */
export function SetupModal() {
  const { heading } = TEXTS[useLanguage()]
  const isStarting = useSetup((setup) => setup.isStarting)
  const setSetupOpen = useApp((app) => app.setSetupOpen)
  // A layout effect runs before the dialog is painted, so the error of an earlier start never appears.
  useLayoutEffect(openSetup, [])
  // The dialog is open for as long as this component is mounted, so mounting it is what opens it
  // and prepares the store.
  return (
    <Dialog
      open
      onClose={() => setSetupOpen(false)}
      busy={isStarting}
      title={heading}
      width="md"
      footer={<StartButton />}
    >
      <div className="grid gap-5">
        <TitleField />
        <TypeField />
        <LanguagesField />
        <SummaryLanguageField />
        <KnowledgeField />
        <DocumentsField />
      </div>
    </Dialog>
  )
}

function TitleField() {
  const language = useLanguage()
  const title = useSetup((setup) => setup.title)
  // followHabits returns its own cancel function, which React runs before the next title's effect
  // and on unmounting. So just the last title after a pause in typing is looked up. It also runs
  // on mounting, with a title that was kept.
  useEffect(() => followHabits(title), [title])
  return (
    <TextField
      label={TEXTS[language].title}
      hideLabel
      placeholder={shownTitle(UNTITLED_MEETING, language)}
      value={title}
      onChange={(event) => useSetup.setState({ title: event.target.value })}
      onKeyDown={(event) => event.key === 'Enter' && void startMeeting()}
    />
  )
}

function TypeField() {
  const language = useLanguage()
  const { style } = TEXTS[language]
  // This may be a suggestion. pickType also marks the type as chosen, after which suggestions
  // leave it alone.
  const chosen = useSetup((setup) => setup.meetingType)
  return (
    <SetupRow label={style}>
      <Choice
        look="chips"
        label={style}
        value={chosen}
        options={MEETING_TYPES.map((value) => ({ value, label: MEETING_TYPE_LABELS[value][language] }))}
        onChange={pickType}
      />
    </SetupRow>
  )
}

function StartButton() {
  const { start, starting } = TEXTS[useLanguage()]
  const isStarting = useSetup((setup) => setup.isStarting)
  const error = useSetup((setup) => setup.error)
  // A problem with the service takes precedence over the error of a start, and disables the
  // button. Enter in the title field doesn't look at it, so startMeeting has to refuse by itself
  // while the service is unreachable.
  const problem = useServiceProblem()
  return (
    <div className="flex w-full items-center gap-4">
      <p
        role="alert"
        className={classes('min-w-0 flex-1 text-sm wrap-anywhere', problem ? 'text-muted' : 'text-danger')}
      >
        {problem ?? error}
      </p>
      <Button
        variant="primary"
        busy={isStarting}
        disabled={problem !== null}
        onClick={() => void startMeeting()}
      >
        {isStarting ? starting : start}
      </Button>
    </div>
  )
}
