/*
 * Shows the settings for Ombrel's own check-ins as up to three toggle rows. The stored settings
 * arrive through useSavedSettings, and a toggle sends back through change just the fields that it
 * concerns. A row appears once the one above it is on, so the mail row needs both of the others.
 * Until the settings are there, the rows are disabled and assumed values decide what is shown.
 */
import { createSavedSettings, useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'
import { ToggleRow } from './toggle-row.tsx'

/**
 * Created once per module load and not inside the component, so that every render hands the same
 * object to useSavedSettings.
 */
const heartbeat = createSavedSettings({
  load: () => ombrel.heartbeat.get(),
  save: (changes) => ombrel.heartbeat.set(changes),
})

/**
 * The arrays are pairs of title and explanation in that order, because row takes them apart by
 * position.
 */
const TEXTS = {
  en: {
    title: 'Heartbeat',
    intro:
      'Ombrel checks in on its own — reminders, calendar, lingering to-dos — and only speaks up when something needs you. Quiet at night.',
    checkIns: [
      'Proactive check-ins',
      'Twice a working day, late morning and mid-afternoon, Ombrel looks around and only speaks up when something needs you — overdue items, a meeting about to start. Off = no check-ins, no review of your day, and no reminders of what is still open. Everything else goes on.',
    ],
    followUps: [
      "Bring up what's still open",
      'Ombrel keeps track of what was promised, awaited or due in your meetings and to-dos, and reminds you when it matters. Once a day, it also looks through your Gmail, unless you switch that off below. At most a few short messages a day.',
    ],
    mail: [
      'Look for it in your mail too',
      'Once a day, Ombrel looks through your Gmail for people who are waiting for you, or you for them. Needs Gmail to be connected, and Claude Code, which reads the mails without being able to do anything else.',
    ],
  },
  zh: {
    title: '主动关心',
    intro: 'Ombrel 会自己留意——提醒、日历、拖着没办的待办——只有需要你的时候才开口。夜里不打扰。',
    checkIns: [
      '主动查看',
      '工作日每天两次，上午晚些时候和下午三四点，Ombrel 会看一圈，只有需要你的时候才开口——过期的事项、马上要开始的会议。关闭后，不再主动查看、不再回顾你的一天，也不再提醒还没了结的事；其他一切照常。',
    ],
    followUps: [
      '提醒还没了结的事',
      'Ombrel 会记下会议和待办里答应过的、在等的、快到期的事，该提的时候提醒你。每天还会看一遍你的 Gmail，可以在下面关掉。每天最多几条短消息。',
    ],
    mail: [
      '也从邮件里找',
      '每天一次，Ombrel 会看一遍你的 Gmail，找出在等你回复的人，或你在等的人。需要连接 Gmail，并装有 Claude Code：由它读邮件，除此之外它什么都做不了。',
    ],
  },
}

export function HeartbeatCard() {
  const { title, intro, checkIns, followUps, mail } = TEXTS[useLanguage()]
  const { settings, problem, change } = useSavedSettings(heartbeat)
  const row = ([name, subtitle]: string[], checked: boolean, turn: (isOn: boolean) => void) => (
    <ToggleRow title={name!} subtitle={subtitle} checked={checked} onChange={turn} disabled={!settings} />
  )
  // While nothing has loaded, check-ins count as on and follow-ups as off, so the card starts with
  // two disabled rows and without the mail row.
  const isOn = settings?.enabled ?? true
  const bringsUp = settings?.followUps === 'live'
  // The row also speaks of the mail, so that is stored with it.
  const turnFollowUps = (on: boolean) =>
    void change(on ? { followUps: 'live', followUpsMail: settings?.followUpsMail } : { followUps: 'off' })
  // bringsUp can be true only with loaded settings, which is why the mail row reads
  // settings.followUpsMail without a null check. Switching the check-ins off sends { enabled:
  // false } alone, so the choices in the hidden rows are not part of that change.
  return (
    <SettingsCard title={title} intro={intro} problem={problem}>
      {row(checkIns, isOn, (enabled) => void change({ enabled }))}
      {isOn && row(followUps, bringsUp, turnFollowUps)}
      {isOn &&
        bringsUp &&
        row(mail, settings.followUpsMail, (followUpsMail) => void change({ followUpsMail }))}
    </SettingsCard>
  )
}
