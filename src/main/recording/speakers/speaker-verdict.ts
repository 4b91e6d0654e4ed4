// Explains to the user, in a sentence, why the names of speakers show or don't.

import type { MeetingAppWindows } from '../../../shared/contract/speakers.ts'
import { BETWEEN_NAMES, type InterfaceLanguage } from '../../../shared/interface-language.ts'
import { appDisplayName } from '../../../shared/meetings/call-apps.ts'
import { VERDICTS } from './verdict-words.ts'

const BROWSER_APP =
  /^(?:com\.google\.Chrome|com\.apple\.Safari|com\.microsoft\.edgemac|company\.thebrowser\.Browser|org\.mozilla\.firefox|com\.brave\.Browser|com\.vivaldi\.Vivaldi|com\.operasoftware\.Opera)/i
const MEETING_TITLE =
  /meeting|会议|會議|webinar|网络研讨会|huddle|\bcall\b|通话|webex|視訊|视频|meet\.google\.com/i
/** A window with this many elements is that of a meeting. Zoom has as many without one. */
const ZOOM = 'us.zoom.xos'
const MEETING_NODES = 150
const MARKER = /speak|talk|讲话|发言|说话/i
const PARTICIPANT_ROW = /audio (?:un)?muted|video (?:on|off)|computer audio|麦克风|摄像头/i

type Windows = Record<string, MeetingAppWindows>

/** What a diagnosis has found out. */
export interface Findings {
  isAllowed: boolean
  running: string[]
  windows: Windows
  /** Everything that the windows of the meeting applications hold, one element in each line. */
  dump: string[]
  /** The names of those who were marked as speaking a moment ago. */
  names: string[]
  lastHeard: { names: string[]; minutesAgo: number } | null
}

export function speakerMarks(dump: string[]): string[] {
  return dump.filter((line) => MARKER.test(line))
}

export function looksLikeMeeting(windows: Windows): boolean {
  return Object.entries(windows).some(
    ([app, { titles, nodes }]) =>
      titles.some((title) => MEETING_TITLE.test(title)) || (app !== ZOOM && nodes >= MEETING_NODES),
  )
}

/**
 * Replaces the titles of browser windows that aren't meetings, which would tell support and the log what else the user
 * is reading.
 */
export function withoutPrivateTitles(windows: Windows): Windows {
  const hidden = (title: string) => (MEETING_TITLE.test(title) ? title : '…')
  return Object.fromEntries(
    Object.entries(windows).map(([app, seen]) => [
      app,
      BROWSER_APP.test(app) ? { ...seen, titles: seen.titles.map(hidden) } : seen,
    ]),
  )
}

export function verdictOf(
  { isAllowed, running, windows, dump, names, lastHeard }: Findings,
  language: InterfaceLanguage = 'en',
): string {
  const words = VERDICTS[language]
  const comma = BETWEEN_NAMES[language]
  const reports = Object.entries(windows)
  const all = (isSo: (report: MeetingAppWindows) => boolean) => reports.every(([, report]) => isSo(report))
  const apps = running.map(appDisplayName).join(comma)
  const hasMarks = speakerMarks(dump).length > 0

  if (!isAllowed) return words.notAllowed
  if (running.length === 0) return words.noApp
  if (all(({ windows }) => windows === 0)) {
    const isHidden = reports.some(([app, { onScreen = 0 }]) => onScreen > 0 && !BROWSER_APP.test(app))
    return isHidden ? words.staleGrant(apps) : words.noWindow(apps)
  }
  if (all(({ windows, minimized }) => minimized >= windows)) return words.minimized
  if (all(({ windows, minimized, collapsed }) => minimized + collapsed >= windows))
    return words.collapsed(apps)
  if (names.length > 0) return words.speaking(names.join(comma))
  if (hasMarks) return words.labelsChanged
  if (!looksLikeMeeting(windows)) {
    const titles = reports.flatMap(([, { titles }]) => titles.map(words.quoted)).join(comma)
    return words.noMeeting(apps, titles)
  }
  if (lastHeard) return words.lastHeard(lastHeard.names.join(comma), lastHeard.minutesAgo)
  return words.nobodySpeaks(dump.filter((line) => PARTICIPANT_ROW.test(line)).length)
}
