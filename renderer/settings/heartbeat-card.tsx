import { useLanguage } from '../app/interface-language.ts'
import { createSavedSettings, useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { ToggleRow } from './toggle-row.tsx'

const heartbeat = createSavedSettings({
  load: () => ombrel.heartbeat.get(),
  save: (changes) => ombrel.heartbeat.set(changes),
})

const TEXTS = {
  en: {
    title: 'Heartbeat',
    intro:
      'Ombrel checks in on its own — reminders, calendar, lingering to-dos — and only speaks up when something needs you. Quiet at night.',
    checkIns: [
      'Proactive check-ins',
      'Twice a working day, late morning and mid-afternoon, Ombrel looks around and only speaks up when something needs you — overdue items, a meeting about to start. Off = Ombrel says nothing unasked, except for the reminders and routines that you have set.',
    ],
  },
  zh: {
    title: '主动关心',
    intro: 'Ombrel 会自己留意——提醒、日历、拖着没办的待办——只有需要你的时候才开口。夜里不打扰。',
    checkIns: [
      '主动查看',
      '工作日每天两次，上午晚些时候和下午三四点，Ombrel 会看一圈，只有需要你的时候才开口——过期的事项、马上要开始的会议。关闭后，除了你设好的提醒和定时任务，Ombrel 不会主动说话。',
    ],
  },
}

export function HeartbeatCard() {
  const { title, intro, checkIns } = TEXTS[useLanguage()]
  const { settings, problem, change } = useSavedSettings(heartbeat)
  return (
    <SettingsCard title={title} intro={intro} problem={problem}>
      <ToggleRow
        title={checkIns[0]!}
        subtitle={checkIns[1]}
        checked={settings?.enabled ?? true}
        onChange={(enabled) => void change({ enabled })}
        disabled={!settings}
      />
    </SettingsCard>
  )
}
