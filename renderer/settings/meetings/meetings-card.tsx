/*
 * Lets the user choose how speakers are recognized in meetings and whether promises also go to
 * Apple Reminders, and places the vocabulary and the speaker check below. The toggles and the name
 * field share one set of saved settings, and each sends only its own field when it changes. The
 * vocabulary and speaker check rows get no props from here and look after their own data.
 */
import { WHO_IS_SPEAKING_DEFAULTS } from '../../../src/shared/defaults.ts'
import { createSavedSettings, TEXT_NOT_SAVED, useSavedSettings } from '../../app/saved-settings.ts'
import { SettingsCard } from '../../app/settings-card.tsx'
import { ombrel } from '../../ombrel.ts'
import { SavedField } from '../../ui/fields/saved-field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { isMac } from '../../ui/machine.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { ToggleRow } from '../toggle-row.tsx'
import { SpeakerCheckRow } from './speaker-check-row.tsx'
import { VocabularyRow } from './vocabulary-row.tsx'

/**
 * The two functions are read from ombrel.settings when this module loads and are passed on without
 * their object, so they must exist by then and must not rely on "this".
 */
const whoIsSpeaking = createSavedSettings({
  load: ombrel.settings.getWhoIsSpeaking,
  save: ombrel.settings.setWhoIsSpeaking,
})

/**
 * The isMac parts are filled in once, when the module loads. On a Mac the English explanation ends
 * with "; needs the Accessibility permission.", elsewhere it stops after "while recording."
 */
const TEXTS = {
  en: {
    title: 'Meetings',
    intro: 'How meeting transcripts are captured and labeled.',
    speakers: "See who's speaking",
    speakersMore: `Tag transcript lines with who said them — Zoom, Microsoft Teams, and Google Meet in your browser (Teams/Meet still experimental). Runs only while recording${isMac ? '; needs the Accessibility permission' : ''}.`,
    name: 'Your name in meetings',
    nameMore:
      'Exactly as Zoom shows you. Zoom marks you as speaking too, so with this set your own lines count as yours in summaries and action items. Leave empty if unsure.',
    nameExample: 'e.g. Maya Lindqvist',
    reminders: 'Promises become Apple Reminders',
    remindersMore:
      'When Ombrel catches a commitment mid-meeting and you confirm it, the reminder is also created in Reminders.app — so it follows you to your phone. macOS asks once to let Ombrel use Reminders.',
  },
  zh: {
    title: '会议',
    intro: '会议转写怎样获取、怎样标注。',
    speakers: '显示谁在说话',
    speakersMore: `在转写里标出每一行是谁说的——支持 Zoom、Microsoft Teams 和浏览器里的 Google Meet（Teams/Meet 仍在试验）。只在录音时运行${isMac ? '；需要「辅助功能」权限' : ''}。`,
    name: '你在会议中的名字',
    nameMore:
      '与 Zoom 里显示的完全一致。Zoom 也会标出你在说话，填好后，你说的话在纪要和待办里会算作你的。不确定就留空。',
    nameExample: '例如：林晓雨',
    reminders: '承诺同步到 Apple 提醒事项',
    remindersMore:
      'Ombrel 在会议中发现承诺并由你确认后，也会在「提醒事项」里建一条——手机上也能看到。macOS 会询问一次是否允许 Ombrel 使用提醒事项。',
  },
}

export function MeetingsCard() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // The toggles use change and ignore its result. The name field uses store instead and returns
  // its result to SavedField, which also gets the text for a name that was not saved.
  const { settings, problem, change, store } = useSavedSettings(whoIsSpeaking)
  // The defaults only fill the controls until the settings have loaded. All of these controls are
  // disabled during that time, so a default cannot be saved over a stored value that is not known
  // yet.
  const shown = settings ?? WHO_IS_SPEAKING_DEFAULTS
  return (
    <SettingsCard title={texts.title} intro={texts.intro} problem={problem}>
      <ToggleRow
        title={texts.speakers}
        subtitle={texts.speakersMore}
        checked={shown.enabled}
        onChange={(enabled) => void change({ enabled })}
        disabled={!settings}
      />
      <SettingRow title={texts.name} subtitle={texts.nameMore}>
        <SavedField
          label={texts.name}
          placeholder={texts.nameExample}
          value={shown.selfName}
          onSave={(selfName) => store({ selfName })}
          refused={TEXT_NOT_SAVED[language]}
          disabled={!settings}
          className="w-52"
        />
      </SettingRow>
      {isMac && (
        <ToggleRow
          title={texts.reminders}
          subtitle={texts.remindersMore}
          checked={shown.appleReminders}
          onChange={(appleReminders) => void change({ appleReminders })}
          disabled={!settings}
        />
      )}
      <VocabularyRow />
      <SpeakerCheckRow />
    </SettingsCard>
  )
}
