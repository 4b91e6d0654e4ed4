/*
 * Draws the card for voice dictation: a master switch, and below it the languages, shortcuts and
 * journal. Every control shows a value from one shared settings object and saves just the field it
 * stands for. The rows under the master switch sit in a fieldset, which disables them together
 * while dictation is off or the settings are still loading. Some hints depend on the platform or
 * on whether a shortcut works, so the card doesn't look the same everywhere.
 */
import { DICTATION_DEFAULTS } from '../../src/shared/defaults.ts'
import { ASK_KEYS } from '../../src/shared/global-keys.ts'
import type { InterfaceLanguage, Texts } from '../../src/shared/interface-language.ts'
import { useKeysWork } from '../app/global-keys.tsx'
import { useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { DICTATION_LANGS, TRANSLATE_TARGETS } from '../dictation/dictation-languages.ts'
import { dictationSettings } from '../dictation/dictation-settings.ts'
import { classes } from '../ui/classes.ts'
import { Select } from '../ui/fields/select.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { useLanguage } from '../ui/language.ts'
import { isMac } from '../ui/machine.ts'
import { SettingRow } from '../ui/setting-row.tsx'
import { ToggleRow } from './toggle-row.tsx'

/** What is printed on the keys that the user can hold to talk. */
const KEY_LABEL: Texts<Record<string, string>> = {
  en: { fn: 'fn', right_option: 'Right ⌥ (Option)' },
  zh: { fn: 'fn', right_option: '⌥ (右 Option)' },
}

const TEXTS = {
  en: {
    title: 'Voice dictation',
    intro: `${isMac ? 'System-wide dictation' : 'Dictation'} and voice Q&A — changes apply immediately.`,
    enabled: 'Enabled',
    enabledMore: 'Master switch for all dictation hotkeys.',
    toggle: 'Toggle dictation',
    toggleMore: 'A clean tap starts hands-free dictation; tap again to finish.',
    tap: 'Tap Ctrl',
    off: 'Off',
    spoken: 'Spoken language',
    spokenMore:
      'Mixed, Mandarin and Cantonese use the CJK engine (best quality); other languages stream word-by-word for lower latency.',
    translate: 'Translate',
    translateMore: 'Tap Ctrl+Shift, speak — the target language gets typed.',
    tapTranslate: 'Tap Ctrl+Shift',
    ask: 'Ask Ombrel by voice',
    askMore: 'Tap, speak your question — it lands in Chat with her answer.',
    tapAsk: 'Tap Ctrl+Space',
    hold: 'Hold-to-talk',
    // Takes the printed names of the keys and not their stored codes. With "fn" and "right_option"
    // stored, the English hint reads "Also works: hold fn to dictate · hold Right ⌥ (Option) to
    // ask."
    holdMore: (fix: string, ask: string) => `Also works: hold ${fix} to dictate · hold ${ask} to ask.`,
    journal: 'Journal',
    journalMore: 'Save each dictation to a daily page in Knowledge, so Ombrel remembers what you said.',
  },
  zh: {
    title: '语音听写',
    intro: `${isMac ? '在任何应用里听写' : '听写'}、用语音提问——修改立即生效。`,
    enabled: '启用',
    enabledMore: '所有听写快捷键的总开关。',
    toggle: '切换听写',
    toggleMore: '轻按一下开始免按住听写，再按一下结束。',
    tap: '轻按 Ctrl',
    off: '关闭',
    spoken: '说话的语言',
    spokenMore: '中英混合、普通话和粤语使用中日韩引擎（质量最好）；其他语言逐词输出，延迟更低。',
    translate: '翻译',
    translateMore: '轻按 Ctrl+Shift 后说话——输入的是目标语言。',
    tapTranslate: '轻按 Ctrl+Shift',
    ask: '用语音问 Ombrel',
    askMore: '轻按后说出问题——问题和回答都会出现在聊天里。',
    tapAsk: '轻按 Ctrl+Space',
    hold: '按住说话',
    holdMore: (fix: string, ask: string) => `也可以：按住 ${fix} 听写 · 按住 ${ask} 提问。`,
    journal: '日志',
    journalMore: '把每次听写存进知识库当天的页面，让 Ombrel 记得你说过什么。',
  },
}

/**
 * Turns choices that carry a label for each interface language into options with one plain label.
 * The translation targets go through it too, so both lists need the same shape of entries.
 */
const namedFor = (language: InterfaceLanguage, choices: typeof DICTATION_LANGS) =>
  choices.map(({ value, label }) => ({ value, label: label[language] }))

export function DictationCard() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { settings, problem, change } = useSavedSettings(dictationSettings)
  // Controls only the key cap in the row for asking. The row and its text stay, but the cap is
  // left out when the shortcut doesn't work, so that the card doesn't advertise keys without
  // effect.
  const hasAskKeys = useKeysWork(ASK_KEYS)
  // The defaults fill the controls until the settings arrive. The `disabled` props look at
  // `settings` instead, so a default can be seen but not edited and saved by mistake.
  const shown = settings ?? DICTATION_DEFAULTS
  // A key code without an entry is shown as it is stored, so an unfamiliar value still gives a
  // readable hint instead of "undefined".
  const keyLabel = (key: string) => KEY_LABEL[language][key] ?? key
  const [fix, ask] = [keyLabel(shown.fixHotkey), keyLabel(shown.askHotkey)]

  // The master switch stands outside the fieldset, because inside it would be disabled along with
  // the rest and could not be turned on again. Disabling follows the loaded settings, while
  // dimming follows the shown ones, so loading alone doesn't dim the rows if the default is on.
  // The long class gives disabled controls back their full opacity inside the dimmed rows;
  // otherwise they could fade twice. The rows inside have no `disabled` of their own and rely on
  // the fieldset.
  return (
    <SettingsCard title={texts.title} intro={texts.intro} problem={problem}>
      <ToggleRow
        title={texts.enabled}
        subtitle={texts.enabledMore}
        checked={shown.enabled}
        onChange={(enabled) => void change({ enabled })}
        disabled={!settings}
      />
      <fieldset
        disabled={!settings?.enabled}
        className={classes(
          'min-w-0 divide-y divide-line transition-opacity',
          !shown.enabled && 'opacity-45 *:[&_:disabled]:opacity-100',
        )}
      >
        <SettingRow title={texts.toggle} subtitle={texts.toggleMore}>
          <Select
            label={texts.toggle}
            value={shown.toggleHotkey}
            options={[
              { value: 'control', label: texts.tap },
              { value: 'off', label: texts.off },
            ]}
            onChange={(toggleHotkey) => void change({ toggleHotkey })}
          />
        </SettingRow>
        <SettingRow title={texts.spoken} subtitle={texts.spokenMore}>
          <Select
            label={texts.spoken}
            value={shown.language}
            options={namedFor(language, DICTATION_LANGS)}
            onChange={(spoken) => void change({ language: spoken })}
          />
        </SettingRow>
        <SettingRow title={texts.translate} subtitle={texts.translateMore}>
          <KeyCap>{texts.tapTranslate}</KeyCap>
          <Select
            label={texts.translate}
            value={shown.translateTarget}
            options={namedFor(language, TRANSLATE_TARGETS)}
            onChange={(translateTarget) => void change({ translateTarget })}
          />
        </SettingRow>
        <SettingRow title={texts.ask} subtitle={texts.askMore}>
          {hasAskKeys && <KeyCap>{texts.tapAsk}</KeyCap>}
        </SettingRow>
        {isMac && (
          <SettingRow title={texts.hold} subtitle={texts.holdMore(fix, ask)}>
            <KeyCap>{`${fix} / ${ask}`}</KeyCap>
          </SettingRow>
        )}
        <ToggleRow
          title={texts.journal}
          subtitle={texts.journalMore}
          checked={shown.journal}
          onChange={(journal) => void change({ journal })}
        />
      </fieldset>
    </SettingsCard>
  )
}
