/*
 * Lets the user choose the language of the interface, or leave the choice to the system. The saved
 * setting defined here does the loading and saving, but the row doesn't connect to it itself: it
 * takes the loaded settings and the change function as props, so the component around it has to
 * supply both.
 */
import type { UiLanguage } from '../../../src/shared/contract/settings.ts'
import { INTERFACE_LANGUAGES } from '../../../src/shared/interface-language.ts'
import { ownName } from '../../../src/shared/languages.ts'
import { createSavedSettings, type useSavedSettings } from '../../app/saved-settings.ts'
import { ombrel } from '../../ombrel.ts'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { isMac } from '../../ui/machine.ts'
import { SettingRow } from '../../ui/setting-row.tsx'

/** Chinese comes first, so that people who can't read the English label above find it. */
const LANGUAGES = INTERFACE_LANGUAGES.toReversed()

const TEXTS = {
  en: {
    language: 'Language',
    more: 'For Ombrel’s own screens and notices. Replies in Chat follow the language you write in.',
    auto: isMac ? 'Auto (macOS)' : 'Auto (system)',
  },
  zh: {
    language: '语言',
    more: 'Ombrel 的界面和通知用的语言。聊天里的回复跟随你写的语言。',
    auto: isMac ? '自动（跟随 macOS）' : '自动（跟随系统）',
  },
}

export const interfaceLanguageSetting = createSavedSettings<UiLanguage>({
  load: () => ombrel.settings.getUiLanguage(),
  // A change may be partial by its type, hence the assertion. The row below passes `setting` with
  // its change, and another caller has to do the same.
  save: ({ setting }) => ombrel.settings.setUiLanguage(setting!),
})

type Saved = ReturnType<typeof useSavedSettings<UiLanguage>>

/**
 * Until the settings have loaded, the select shows "auto" and stays disabled, so the user can't
 * overwrite a stored choice that isn't visible yet.
 */
export function InterfaceLanguageRow({ settings, change }: Pick<Saved, 'settings' | 'change'>) {
  const texts = TEXTS[useLanguage()]
  return (
    <SettingRow title={texts.language} subtitle={texts.more}>
      <Select
        label={texts.language}
        value={settings?.setting ?? 'auto'}
        options={[
          { value: 'auto', label: texts.auto },
          ...LANGUAGES.map((value) => ({ value, label: ownName(value) })),
        ]}
        onChange={(setting) => void change({ setting })}
        disabled={!settings}
      />
    </SettingRow>
  )
}
