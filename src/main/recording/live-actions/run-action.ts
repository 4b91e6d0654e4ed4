// Carries out a suggestion that the user has accepted on its card: sets a reminder, adds a to-do, or both.

import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import type { LiveActionResult, LiveActionSuggestion } from '../../../shared/contract/live-actions.ts'
import type { ActiveSession } from '../../../shared/contract/recording.ts'
import { chineseDate, dayAndTime, shortWeekday, timeOfDay } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, momentOf, shiftDay } from '../../../shared/dates/days.ts'
import { retold } from '../../../shared/dates/retold.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { reminderOf } from '../../../shared/tasks/plain-reminder.ts'
import { errMsg } from '../../../shared/text.ts'
import { languageOfText } from '../../../shared/words/language-of-text.ts'
import { readSetting } from '../../foundation/settings.ts'
import { callSkill } from '../../service/skills.ts'
import { createSchedule, listSchedules } from '../../tasks/schedules/schedules.ts'
import { addTodo } from '../../tasks/todos.ts'
import { recorder } from '../recorder.ts'

/** A reminder "in a minute" may already be due when the user presses the button. */
const LATE_MS = 60_000
const FOLLOW_UP_LEAD_MS = 60_000
const FOLLOW_UP_MINUTES = 10 * 60
const APPLE_REMINDERS_MS = 12_000

interface Phrases {
  /** Such as "Fri 09:00", with the date when it is not within the next seven days. */
  time: (at: Date, isThisWeek: boolean) => string
  them: string
  followUp: (who: string, title: string) => string
  /** What a reminder says: its title, and what the user can do next. */
  promised: (title: string) => string
  askForIt: (title: string) => string
  sendInvite: (title: string) => string
  followUpSet: (when: string) => string
  pinned: string
  badTime: string
  reminderSet: (when: string) => string
  invite: (title: string) => string
  meetingSet: (when: string, copied: string) => string
  copied: string
  copyNote: string
  failed: string
}

const PHRASES: Texts<Phrases> = {
  en: {
    time: (at, isThisWeek) =>
      isThisWeek ? `${shortWeekday(at, 'en')} ${timeOfDay(at)}` : dayAndTime(at.getTime()),
    them: 'them',
    followUp: (who, title) => `Follow up with ${who}: ${title}`,
    promised: (title) => `${title} (promised in a meeting)`,
    askForIt: (title) => `${title} — ping them if it hasn't arrived`,
    sendInvite: (title) => `${title} — send the calendar invite if you haven't`,
    followUpSet: (when) => `Follow-up set · ${when}`,
    pinned: 'Pinned to your pad 📌',
    badTime: "Couldn't parse that time — edit it",
    reminderSet: (when) => `Reminder set · ${when}`,
    invite: (title) => `Send calendar invite: ${title}`,
    meetingSet: (when, copied) => `Reminder + sticky set · ${when}${copied} — invite still yours to send`,
    copied: ' · also in Reminders',
    copyNote: 'From an Ombrel meeting',
    failed: "Couldn't set that reminder — try again?",
  },
  zh: {
    time: (at, isThisWeek) =>
      `${isThisWeek ? '' : `${chineseDate(at)} `}${shortWeekday(at, 'zh')} ${timeOfDay(at)}`,
    them: '对方',
    followUp: (who, title) => `跟进${who}：${title}`,
    promised: (title) => `${title}（会上答应的）`,
    askForIt: (title) => `${title}——还没收到的话，问一下对方`,
    sendInvite: (title) => `${title}——还没发日历邀请的话，记得发`,
    followUpSet: (when) => `已设跟进提醒 · ${when}`,
    pinned: '已贴到便签墙 📌',
    badTime: '时间没解析对 — 点开改一下',
    reminderSet: (when) => `提醒已设 · ${when}`,
    invite: (title) => `发日历邀请：${title}`,
    meetingSet: (when, copied) => `已设提醒 + 便签 · ${when}${copied}（日历邀请记得发）`,
    copied: ' · 也在提醒事项',
    copyNote: '来自 Ombrel 会议',
    failed: '没能设上提醒，再试一次？',
  },
}

/** Never throws: the result has a sentence for the card, in the language of the card's title. */
export async function runLiveAction(suggestion: LiveActionSuggestion | null): Promise<LiveActionResult> {
  const texts = PHRASES[languageOfText(suggestion?.title ?? '')]
  try {
    if (!suggestion) throw new Error('not a suggestion')
    return await carryOut(suggestion, texts)
  } catch (error) {
    console.warn(`[liveActions] schedule failed: ${errMsg(error)}`)
    return { ok: false, message: texts.failed }
  }
}

async function carryOut(suggestion: LiveActionSuggestion, texts: Phrases): Promise<LiveActionResult> {
  const { type, owner, title, whenISO } = suggestion
  const at = whenISO ? momentOf(whenISO) : null
  if (owner === 'other') return followUp(suggestion, at, texts)
  if (type === 'todo' || !whenISO) {
    const session = await recorder.running()
    addTodo(title, { origin: session?.title, quotesOthers: true, ...linkTo(session, title) })
    return { ok: true, message: texts.pinned }
  }
  if (!at || at < Date.now() - LATE_MS) return { ok: false, message: texts.badTime }
  if (type === 'remind') {
    const copied = remindOf(title, at, texts.promised) ? await copyToReminders(title, whenISO, texts) : ''
    return { ok: true, message: texts.reminderSet(whenWords(at, texts)) + copied }
  }
  const invite = texts.invite(title)
  // The to-do is added before the reminder: when the reminder fails and the user tries again, an equal to-do is not
  // added twice.
  addTodo(invite, { quotesOthers: true, ...linkTo(await recorder.running(), invite) })
  const copied = remindOf(title, at, texts.sendInvite) ? await copyToReminders(invite, whenISO, texts) : ''
  return { ok: true, message: texts.meetingSet(whenWords(at, texts), copied) }
}

/** The summary will probably list the same, and must find it among the to-dos. */
function linkTo(meeting: ActiveSession | null, words: string) {
  return meeting && { meetingId: meeting.id, actionKey: itemKey(words) }
}

/** Reminds the user to ask for something that somebody else has promised. */
async function followUp(
  { speaker, title: promised }: LiveActionSuggestion,
  promisedFor: number | null,
  texts: Phrases,
): Promise<LiveActionResult> {
  const who = speaker && speaker !== 'Them' ? speaker : texts.them
  const isAhead = promisedFor && promisedFor >= Date.now() + FOLLOW_UP_LEAD_MS
  const at = isAhead ? promisedFor : atLocal(shiftDay(dayOf(Date.now()), 1), FOLLOW_UP_MINUTES)
  const title = texts.followUp(who, promised)
  const isNew = remindOf(title, at, texts.askForIt)
  const copied = isNew ? await copyToReminders(title, new Date(at).toISOString(), texts) : ''
  return { ok: true, message: texts.followUpSet(whenWords(at, texts)) + copied }
}

/**
 * Creates a reminder that only shows its words, worded for the moment when it rings. The assistant is not asked to do
 * anything, since the words come from a transcript and not from the user. Returns false if there is such a reminder already:
 * people promise the same thing in several meetings.
 */
function remindOf(title: string, at: number, saying: (title: string) => string): boolean {
  // A time that has just passed still gets its reminder.
  const spec = { kind: 'once', at: Math.max(at, Date.now() + 1000) }
  const words = retold(title, new Date(), new Date(spec.at))
  const isSame = (known: Schedule) =>
    known.enabled && known.title === words && known.spec.kind === 'once' && known.spec.at === spec.at
  if (listSchedules().some(isSame)) return false
  const instruction = reminderOf(saying(words))
  createSchedule({ title: words, instruction, spec, origin: 'model', quotesOthers: true })
  return true
}

function whenWords(at: number, { time }: Phrases): string {
  return time(new Date(at), at < atLocal(shiftDay(dayOf(Date.now()), 7)))
}

/** On a Mac, adds a copy to Apple Reminders if the user wants that. Returns what the card says about it. */
async function copyToReminders(name: string, due: string, { copied, copyNote }: Phrases): Promise<string> {
  if (process.platform !== 'darwin' || !readSetting('whoIsSpeaking').appleReminders) return ''
  try {
    const words = retold(name, new Date(), new Date(due))
    const reminder = { name: words, due_date: due, body: copyNote }
    const { error } = await callSkill('apple-reminders', 'create_reminder', reminder, APPLE_REMINDERS_MS)
    return error ? '' : copied
  } catch {
    return ''
  }
}
