// The view of the popover that asks for the language of a meeting before its recording starts. The user can switch it off.

import { ChevronLeft } from 'lucide-react'
import { LANGS, languageName } from '../../src/shared/languages.ts'
import { Button } from '../ui/button.tsx'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { StartError } from './popover-start-error.tsx'
import { closePicker, startPicked, usePopover } from './popover-state.ts'

const TEXTS = {
  en: {
    back: 'Back',
    title: 'Meeting language',
    intro: 'Pick the main language spoken in this call',
    language: 'Language',
    remember: "Don't ask again, make this my default",
    changeLater: 'You can change it later from the language control under Start.',
    cancel: 'Cancel',
    starting: 'Starting...',
    // Expects the name of the language as the interface writes it, not its code.
    start: (language: string) => `Start in ${language}`,
  },
  zh: {
    back: '返回',
    title: '会议语言',
    intro: '选择这次通话主要说的语言',
    language: '语言',
    remember: '不再询问，设为默认语言',
    changeLater: '以后可以在「开始」下面的语言选项里更改。',
    cancel: '取消',
    starting: '正在开始…',
    start: (language: string) => `开始（${language}）`,
  },
}

/**
 * Choosing a language or ticking the box just writes to the popover store. `startPicked` gets its
 * choice from there, so the two controls and the start button need no state of their own here.
 */
export function MeetingLanguagePicker() {
  // Not the language of the meeting: this one decides how the labels and the language names are
  // written. With a Chinese interface and `ko` picked, the button shows `languageName('ko', 'zh')`
  // inside the Chinese text.
  const interfaceLanguage = useLanguage()
  const texts = TEXTS[interfaceLanguage]
  // `starting` and `problem` block different things. During a start, the back and cancel buttons
  // are disabled, because the request is already on its way, and the main button is busy. A
  // `problem` disables the main button alone, so the user can still leave the view.
  const { pickedLanguage, dontAskAgain, starting, problem } = usePopover()
  // The list of languages takes the remaining height and scrolls by itself, which keeps the footer
  // in sight. `StartError` sits right above the buttons, so the reason for a failed or impossible
  // start appears next to the button it concerns.
  return (
    <div className="flex h-full flex-col bg-surface">
      <header className="flex items-start gap-1.5 px-3 pt-3.5">
        <IconButton
          label={texts.back}
          icon={<ChevronLeft size={17} />}
          disabled={starting}
          onClick={closePicker}
        />
        <div className="pt-1">
          <h1 className="text-lg font-semibold text-ink">{texts.title}</h1>
          <p className="text-muted">{texts.intro}</p>
        </div>
      </header>
      <h2 className="mt-3 px-4 text-sm font-medium text-ink">{texts.language}</h2>
      <Choice
        look="chips"
        label={texts.language}
        value={pickedLanguage}
        options={LANGS.map((value) => ({ value, label: languageName(value, interfaceLanguage) }))}
        onChange={(language) => usePopover.setState({ pickedLanguage: language })}
        className="mt-1 min-h-0 flex-1 content-start overflow-y-auto px-4 pt-1 pb-3"
      />
      <footer className="border-t border-line px-4 pt-3 pb-4">
        <CheckBox checked={dontAskAgain} onChange={(isOn) => usePopover.setState({ dontAskAgain: isOn })}>
          <span className="text-ink">{texts.remember}</span>
          <span className="block text-sm text-muted">{texts.changeLater}</span>
        </CheckBox>
        <StartError />
        <div className="mt-3.5 flex gap-2">
          <Button disabled={starting} onClick={closePicker}>
            {texts.cancel}
          </Button>
          <Button
            variant="primary"
            icon={<span aria-hidden className="size-2 shrink-0 rounded-full bg-accent" />}
            busy={starting}
            disabled={problem !== null}
            onClick={startPicked}
            isShrinkable
            className="flex-1"
          >
            {starting ? texts.starting : texts.start(languageName(pickedLanguage, interfaceLanguage))}
          </Button>
        </div>
      </footer>
    </div>
  )
}
