/*
 * Turns usage figures from the gateway into short texts and thin bars in the user's language. The
 * strip and the tool view take limits and shares from the shared usage helpers, then hand a share
 * to the same bar. A limit of null means unlimited: the tool view then shows only the amount used,
 * while the strip leaves that limit out. Text and bar in the strip turn to the accent color
 * together, since both compare one share with the same constant.
 */
import type { Usage } from '../../src/shared/contract/gateway.ts'
import { counted } from '../../src/shared/counts.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { limitOf, type Meter, planUsage, roundHours, shareOf } from '../app/usage.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'

/** From this share on, the limit is near enough to be pointed out. */
const NEARLY_ALL = 90

/**
 * Both languages need the same keys, because the components pick one set by language and call it
 * blindly. Numbers appear as given, so callers round or format them first.
 */
const TEXTS = {
  en: {
    hours: (used: number) => counted(used, 'hour'),
    hoursOf: (used: number, limit: number) => `${used} of ${counted(limit, 'hour')}`,
    // Brings its own separator, so that leaving this part out leaves no stray dot behind the
    // hours.
    meetingsOf: (used: number, limit: number) => ` · ${used} of ${counted(limit, 'meeting')}`,
    transcription: 'Transcription hours (meetings and dictation)',
    assistant: 'AI assistant allowance',
    used: (share: number) => `${share}% used`,
    unlimited: (used: string, unit: string) => `Unlimited · ${used} ${unit} used`,
  },
  zh: {
    hours: (used: number) => `${used} 小时`,
    hoursOf: (used: number, limit: number) => `${used} / ${limit} 小时`,
    meetingsOf: (used: number, limit: number) => ` · ${used} / ${limit} 场会议`,
    transcription: '转写时长（会议和听写）',
    assistant: 'AI 助理额度',
    used: (share: number) => `已用 ${share}%`,
    unlimited: (used: string, unit: string) => `不限量 · 已用 ${used} ${unit}`,
  },
}

/** What the user's plan allows this month, and how much of it is used. */
export function UsageStrip({ usage }: { usage: Usage }) {
  const texts = TEXTS[useLanguage()]
  const { hours, hoursLimit, meetings, meetingsLimit } = planUsage(usage)
  const assistant = usage.providers?.deepseek
  const share = shareOf(assistant?.used ?? 0, limitOf(assistant))
  // With 12 of 20 hours and 9 of 10 meetings, the text names both limits, but the single bar takes
  // the larger share, 90, and so is already accented.
  const hoursText =
    hoursLimit === null
      ? texts.hours(roundHours(hours))
      : texts.hoursOf(roundHours(hours), roundHours(hoursLimit))
  const meetingsText = meetingsLimit === null ? '' : texts.meetingsOf(meetings, meetingsLimit)
  return (
    <div className="mt-4 grid gap-x-6 gap-y-2 empty:hidden sm:grid-flow-col sm:auto-cols-fr">
      {(hoursLimit !== null || meetingsLimit !== null) && (
        <Share
          label={texts.transcription}
          value={hoursText + meetingsText}
          share={Math.max(shareOf(hours, hoursLimit), shareOf(meetings, meetingsLimit))}
        />
      )}
      {!!limitOf(assistant) && <Share label={texts.assistant} value={texts.used(share)} share={share} />}
    </div>
  )
}

function Share({ label, value, share }: { label: string; value: string; share: number }) {
  return (
    <div className="min-w-0 text-sm">
      <p className="flex flex-wrap justify-between gap-x-3">
        <span className="text-muted">{label}</span>
        <span className={share >= NEARLY_ALL ? 'text-accent' : 'text-ink'}>{value}</span>
      </p>
      <Bar share={share} />
    </div>
  )
}

/** The units that the gateway names, for Chinese. */
const CHINESE_UNITS: Record<string, string> = { meetings: '场会议', seconds: '秒', hours: '小时' }

/** Returns a unit, which the gateway names in the plural, as it is written after a number. */
function unitAfter(used: number, unit: string, language: InterfaceLanguage): string {
  if (language === 'zh') return CHINESE_UNITS[unit] ?? unit
  // Only the number 1 drops the final s: "1 meeting", but "0 meetings".
  return used === 1 ? unit.replace(/s$/, '') : unit
}

/** How much of a tool was used this month. */
export function ToolUsage({ meter }: { meter: Meter }) {
  const { used = 0, unit = '' } = meter
  const language = useLanguage()
  const texts = TEXTS[language]
  const limit = limitOf(meter)
  // Compares with null, so a limit of 0 would still get a bar here, whereas the strip hides the
  // assistant for it.
  if (limit === null) {
    return (
      <p className="mt-2 text-sm text-faint">
        {texts.unlimited(used.toLocaleString(), unitAfter(used, unit, language))}
      </p>
    )
  }
  // The unit agrees with the limit, the number right before it: "1 / 5 meetings".
  return (
    <div className="mt-2 text-sm text-faint">
      <Bar share={shareOf(used, limit)} />
      <p className="mt-1">{`${used.toLocaleString()} / ${limit.toLocaleString()} ${unitAfter(limit, unit, language)}`}</p>
    </div>
  )
}

/** Only for the eye: the same is said in words beside it. */
function Bar({ share }: { share: number }) {
  // The track clips its filling, so a share above 100 looks like a full bar.
  return (
    <div aria-hidden className="mt-1 h-1 overflow-hidden rounded-full bg-ink/8">
      <div
        className={classes('h-full rounded-full', share >= NEARLY_ALL ? 'bg-accent' : 'bg-ink/45')}
        style={{ width: `${share}%` }}
      />
    </div>
  )
}
