import { LANGS } from '../../src/shared/languages.ts'
import { NativeSelect } from '../ui/fields/native-select.tsx'
import { useLive } from './recording.ts'
import { changeLanguage, useSpokenLanguage } from './spoken-language.ts'

const LANGUAGES = LANGS.map(({ language, label }) => ({ value: language, label }))

/** The language that is spoken in the running meeting. */
export function LanguageChoice() {
  const language = useSpokenLanguage((spoken) => spoken.language)
  const hasSession = useLive(({ live }) => live?.state.session !== undefined)
  return (
    <NativeSelect
      label="Recording language"
      title="Recording language"
      value={language}
      options={LANGUAGES}
      onChange={changeLanguage}
      disabled={!hasSession}
    />
  )
}
