/*
 * Two rows of the setup dialog: one for the languages spoken in the meeting, one for the language
 * of its summary. Both read the same languages object from the setup store, and their changes go
 * through setup.ts, which also remembers the additional languages and the summary choice for the
 * next meeting. The rows affect each other, since a summary in two languages follows the spoken
 * ones.
 */
import { ChevronsUpDown, Plus } from 'lucide-react'
import { chipName, LANGS, languageName, MAX_LANGUAGES } from '../../../src/shared/languages.ts'
import { Button } from '../../ui/button.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Menu, MenuItem, MenuLabel } from '../../ui/overlays/menu.tsx'
import { Removable } from '../../ui/removable.tsx'
import { addable, canAdd, summaryOptions } from './languages.ts'
import { chooseLang, chooseSummary, setExtras, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'

/**
 * The limit is written out in words in `most`, but comes from MAX_LANGUAGES in `full`, so a new
 * limit means editing `most` by hand.
 */
const TEXTS = {
  en: {
    spoken: 'Spoken languages',
    main: 'Main language: ',
    add: 'Add a language',
    most: 'Up to three languages per meeting.',
    full: `${MAX_LANGUAGES} of ${MAX_LANGUAGES}`,
    summary: 'Summary language',
  },
  zh: {
    spoken: '会上说的语言',
    main: '主要语言：',
    add: '添加语言',
    most: '每场会议最多三种语言。',
    full: `已选 ${MAX_LANGUAGES} 种`,
    summary: '纪要语言',
  },
}

export function LanguagesField() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const languages = useSetup((setup) => setup.languages)
  // setExtras takes the whole new list, not a single change. Picking an additional language as the
  // main one swaps them: with en as main and zh, ja besides, choosing zh leaves en, ja.
  const { main, extras } = languages
  return (
    <SetupRow label={texts.spoken}>
      <Menu
        align="start"
        trigger={
          <Button aria-label={texts.main + chipName(main)}>
            <span className="flex items-center gap-1.5">
              {chipName(main)}
              <ChevronsUpDown size={13} className="text-faint" aria-hidden />
            </span>
          </Button>
        }
      >
        {LANGS.map((code) => (
          <MenuItem key={code} checked={code === main} onSelect={() => chooseLang(code)}>
            {languageName(code, language)}
          </MenuItem>
        ))}
      </Menu>
      {extras.map((code) => (
        <Removable
          key={code}
          name={chipName(code)}
          onRemove={() => setExtras(extras.filter((other) => other !== code))}
        />
      ))}
      {canAdd(languages) ? (
        <Menu align="start" trigger={<IconButton label={texts.add} icon={<Plus size={15} />} />}>
          <MenuLabel>{texts.most}</MenuLabel>
          {addable(languages).map((code) => (
            <MenuItem key={code} onSelect={() => setExtras([...extras, code])}>
              {languageName(code, language)}
            </MenuItem>
          ))}
        </Menu>
      ) : (
        <span className="px-1 text-sm text-faint">{texts.full}</span>
      )}
    </SetupRow>
  )
}

export function SummaryLanguageField() {
  const language = useLanguage()
  const { summary } = TEXTS[language]
  // The options depend on the spoken languages and on the current choice, which stays listed even
  // if it no longer fits them.
  const languages = useSetup((setup) => setup.languages)
  return (
    <SetupRow label={summary}>
      <Select
        label={summary}
        value={languages.summary}
        options={summaryOptions(languages, language)}
        onChange={chooseSummary}
      />
    </SetupRow>
  )
}
