/*
 * Draws the settings card for the assistant: face, interface language, manner, form of address,
 * notes and the rows for agents. The assistant's settings come from one shared store and the
 * interface language from another, and each control writes only its own field. Selects and the
 * rows for agents write through `change`, text fields through `store`. A chosen face is saved as a
 * setting like the others, but an uploaded picture goes through the `ombrel` bridge and comes back
 * as an event that makes the card read its settings again.
 */
import { Suspense, useEffect, useState } from 'react'
import { ASSISTANT_DEFAULTS } from '../../../src/shared/defaults.ts'
import { assistantSettings } from '../../app/assistant-settings.ts'
import { lateScreen } from '../../app/late-screen.tsx'
import { TEXT_NOT_SAVED, useSavedSettings } from '../../app/saved-settings.ts'
import { SettingsCard } from '../../app/settings-card.tsx'
import { showFailure } from '../../app/toast.tsx'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { SavedField } from '../../ui/fields/saved-field.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { AgentRows } from './agent-rows.tsx'
import { InterfaceLanguageRow, interfaceLanguageSetting } from './interface-language-row.tsx'

/**
 * Limits the form of address, in characters, through the field's maxLength.
 */
const LONGEST_NAME = 80
/** The notes are limited because the model reads them with every message. */
const LONGEST_NOTES = 4000

/**
 * The picker is behind a dynamic import, so its code is fetched separately from this card. The
 * Suspense around it has no fallback and draws nothing while that is under way.
 */
const AvatarPicker = lateScreen(async () => (await import('./avatar-picker.tsx')).AvatarPicker)

/**
 * The keys of `tones` are the values stored as `personaTone`, so they must be the same in both
 * languages; only the labels may differ.
 */
const TEXTS = {
  en: {
    title: 'Assistant',
    intro:
      'Ombrel handles schedules, quick answers, and your connected tools itself. Complex tasks — news, research, data analysis, code — can be done by the coding agents that you have installed.',
    avatar: 'Avatar',
    avatarMore:
      'Pick a face for Ombrel — him, her, or neither: portraits (Open Peeps, CC0, generated locally), or your own image.',
    choose: 'Choose…',
    upload: 'Upload…',
    custom: 'Custom ✓',
    notUploaded: "Couldn't use that picture — try another one.",
    voice: 'Voice',
    voiceMore: 'How Ombrel talks to you — same brain, different manner.',
    tones: { warm: 'Warm', casual: 'Casual', polished: 'Polished', sassy: 'Sassy' },
    callYou: 'Call you',
    callYouMore: 'A name or form of address Ombrel uses for you (optional).',
    callYouExample: 'e.g. Kim, boss',
    notes: 'Persona notes',
    notesMore:
      'Anything else about how Ombrel should be — quirks, opinions, no-gos. Free text, honored in every reply.',
    notesExample: 'e.g. loves analogies; picky about numbers; never bombard me with exclamation marks',
  },
  zh: {
    title: '助理',
    intro:
      '日程、快速问答和你连接的工具，Ombrel 自己就能处理。新闻、调研、数据分析、代码这类复杂的活，可以交给你装好的编程 agent。',
    avatar: '头像',
    avatarMore:
      '给 Ombrel 选一张脸——他、她或都不是：内置头像（Open Peeps，CC0，在本机生成），或你自己的图片。',
    choose: '选择…',
    upload: '上传…',
    custom: '自定义 ✓',
    notUploaded: '这张图片用不了，换一张试试。',
    voice: '语气',
    voiceMore: 'Ombrel 怎么跟你说话——脑子一样，态度不同。',
    tones: { warm: '温暖', casual: '随和', polished: '得体', sassy: '俏皮' },
    callYou: '怎么称呼你',
    callYouMore: 'Ombrel 称呼你用的名字或叫法（可不填）。',
    callYouExample: '例如：小林、老板',
    notes: '个性备注',
    notesMore: 'Ombrel 还应该是什么样——小癖好、主见、禁区。随便写，每次回复都会照做。',
    notesExample: '例如：爱打比方；对数字较真；别用一堆感叹号轰炸我',
  },
}

export function AssistantCard() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // The result of `store` is handed to SavedField, which also gets the text for a refused value.
  // The result of `change` is dropped, so failures there can show only through `problem`.
  const { settings, problem, change, store } = useSavedSettings(assistantSettings)
  // Has a `problem` of its own. The card has room for one, and that of the assistant's settings
  // goes first.
  const interfaceLanguage = useSavedSettings(interfaceLanguageSetting)
  // The picker is mounted only while this is true, so it works out its first tab anew each time it
  // is opened.
  const [isPicking, setPicking] = useState(false)
  // Stands in until the settings are loaded. The controls that write settings are disabled until
  // then; the upload button isn't, because it writes none itself.
  const shown = settings ?? ASSISTANT_DEFAULTS

  // The core stores an uploaded picture by itself, so the settings must be loaded again afterwards.
  useEffect(() => ombrel.avatar.onChanged(assistantSettings.read), [])

  // Serves both the button on the card and the one in the picker. It changes no setting: the new
  // picture shows up here through the onChanged event above.
  async function upload() {
    // Comes before the wait, so that the dialog is gone while the user picks a file. It does
    // nothing if the picker wasn't open.
    setPicking(false)
    // A failure ends here as a toast, which is why the callers can drop the promise with `void`.
    await ombrel.avatar.pick().catch((error) => showFailure(error, texts.notUploaded))
  }

  return (
    <SettingsCard title={texts.title} intro={texts.intro} problem={problem ?? interfaceLanguage.problem}>
      <SettingRow title={texts.avatar} subtitle={texts.avatarMore}>
        <BotAvatar size={38} />
        <Button disabled={!settings} onClick={() => setPicking(true)}>
          {texts.choose}
        </Button>
        <Button onClick={() => void upload()}>
          {shown.avatar === 'image' ? texts.custom : texts.upload}
        </Button>
      </SettingRow>
      <InterfaceLanguageRow {...interfaceLanguage} />
      <SettingRow title={texts.voice} subtitle={texts.voiceMore}>
        <Select
          label={texts.voice}
          value={shown.personaTone}
          options={Object.entries(texts.tones).map(([value, label]) => ({ value, label }))}
          onChange={(personaTone) => void change({ personaTone })}
          disabled={!settings}
        />
      </SettingRow>
      <SettingRow title={texts.callYou} subtitle={texts.callYouMore}>
        <SavedField
          label={texts.callYou}
          placeholder={texts.callYouExample}
          value={shown.addressAs}
          onSave={(addressAs) => store({ addressAs })}
          refused={TEXT_NOT_SAVED[language]}
          maxLength={LONGEST_NAME}
          disabled={!settings}
          className="w-52"
        />
      </SettingRow>
      <SettingRow
        title={texts.notes}
        subtitle={texts.notesMore}
        below={
          <SavedField
            label={texts.notes}
            rows={3}
            placeholder={texts.notesExample}
            value={shown.personaNotes}
            onSave={(personaNotes) => store({ personaNotes })}
            refused={TEXT_NOT_SAVED[language]}
            maxLength={LONGEST_NOTES}
            disabled={!settings}
            className="mt-2"
          />
        }
      />
      <AgentRows settings={settings} onChange={(changes) => void change(changes)} />
      <Suspense>
        {isPicking && (
          <AvatarPicker
            avatar={shown.avatar}
            onPick={(avatar) => {
              // Closes the dialog on every pick, also when the user presses the face that is
              // already chosen.
              setPicking(false)
              // The picker reports the current face again in that case, and this check saves a
              // needless write.
              if (avatar !== shown.avatar) void change({ avatar })
            }}
            onUpload={() => void upload()}
            onClose={() => setPicking(false)}
          />
        )}
      </Suspense>
    </SettingsCard>
  )
}
