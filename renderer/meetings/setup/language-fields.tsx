import { ChevronsUpDown, Plus } from 'lucide-react'
import { chipName, LANGS, MAX_LANGUAGES } from '../../../src/shared/languages.ts'
import { Button } from '../../ui/button.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { Menu, MenuItem, MenuLabel } from '../../ui/overlays/menu.tsx'
import { Removable } from '../../ui/removable.tsx'
import { addable, canAdd, summaryOptions } from './languages.ts'
import { chooseLang, chooseSummary, setExtras, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'

export function LanguagesField() {
  const languages = useSetup((setup) => setup.languages)
  const { main, extras } = languages
  return (
    <SetupRow label="Spoken languages">
      <Menu
        align="start"
        trigger={
          <Button aria-label={`Main language: ${chipName(main)}`} className="px-2.5">
            <span className="flex items-center gap-1.5">
              {chipName(main)}
              <ChevronsUpDown size={13} className="text-faint" aria-hidden />
            </span>
          </Button>
        }
      >
        {LANGS.map(({ language, label }) => (
          <MenuItem key={language} checked={language === main} onSelect={() => chooseLang(language)}>
            {label}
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
        <Menu align="start" trigger={<IconButton label="Add a language" icon={<Plus size={15} />} />}>
          <MenuLabel>Up to three languages per meeting.</MenuLabel>
          {addable(languages).map(({ language, label }) => (
            <MenuItem key={language} onSelect={() => setExtras([...extras, language])}>
              {label}
            </MenuItem>
          ))}
        </Menu>
      ) : (
        <span className="px-1 text-sm text-faint">
          {MAX_LANGUAGES} of {MAX_LANGUAGES}
        </span>
      )}
    </SetupRow>
  )
}

export function SummaryLanguageField() {
  const languages = useSetup((setup) => setup.languages)
  return (
    <SetupRow label="Summary language">
      <Select
        label="Summary language"
        value={languages.summary}
        options={summaryOptions(languages)}
        onChange={chooseSummary}
      />
    </SetupRow>
  )
}
