/*
 * Lets the user change the language of the recording while a meeting runs. Two languages meet
 * here: the one of the interface words the label and the options, the spoken one is the value that
 * is chosen.
 */
import { textIn } from '../../src/shared/interface-language.ts'
import { spokenLanguages } from '../../src/shared/languages.ts'
import { NativeSelect } from '../ui/fields/native-select.tsx'
import { useLanguage } from '../ui/language.ts'
import { useLive } from './recording.ts'
import { changeLanguage, useSpokenLanguage } from './spoken-language.ts'

/** The language that is spoken in the running meeting. */
export function LanguageChoice() {
  const shownIn = useLanguage()
  const label = textIn(shownIn, { en: 'Recording language', zh: '录音语言' })
  const language = useSpokenLanguage((spoken) => spoken.language)
  // Before the first live update this is false as well, so the choice stays disabled until there
  // is a session.
  const hasSession = useLive(({ live }) => live?.state.session !== undefined)
  return (
    <NativeSelect
      label={label}
      title={label}
      value={language}
      options={spokenLanguages(shownIn)}
      onChange={changeLanguage}
      disabled={!hasSession}
    />
  )
}
