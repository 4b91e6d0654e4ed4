// Why the names of speakers show or don't, in a sentence for the user.

import { appDisplayName } from '../../../shared/app-names.ts'
import type { MeetingAppWindows } from '../../../shared/contract/recording.ts'
import { counted } from '../../../shared/counts.ts'

const BROWSER_APP =
  /^(?:com\.google\.Chrome|com\.apple\.Safari|com\.microsoft\.edgemac|company\.thebrowser\.Browser|org\.mozilla\.firefox|com\.brave\.Browser|com\.vivaldi\.Vivaldi|com\.operasoftware\.Opera)/i
const MEETING_TITLE =
  /meeting|会议|會議|webinar|网络研讨会|huddle|\bcall\b|通话|webex|視訊|视频|meet\.google\.com/i
/** Zoom shows as much outside of a meeting. */
const ZOOM = 'us.zoom.xos'
const MEETING_NODES = 150
const MARKER = /speak|talk|讲话|发言|说话/i
const PARTICIPANT_ROW = /audio (?:un)?muted|video (?:on|off)|computer audio|麦克风|摄像头/i

type Windows = Record<string, MeetingAppWindows>

/** What was found out in a few seconds. */
export interface Findings {
  isAllowed: boolean
  running: string[]
  windows: Windows
  /** What the meeting applications' windows hold. */
  dump: string[]
  /** Who was marked lately. */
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

/** A browser's other windows are nobody's business, in a log or at support. */
export function withoutPrivateTitles(windows: Windows): Windows {
  const hidden = (title: string) => (MEETING_TITLE.test(title) ? title : '…')
  return Object.fromEntries(
    Object.entries(windows).map(([app, seen]) => [
      app,
      BROWSER_APP.test(app) ? { ...seen, titles: seen.titles.map(hidden) } : seen,
    ]),
  )
}

export function verdictOf({ isAllowed, running, windows, dump, names, lastHeard }: Findings): string {
  const reports = Object.entries(windows)
  const all = (isSo: (report: MeetingAppWindows) => boolean) => reports.every(([, report]) => isSo(report))
  const apps = running.map(appDisplayName).join(', ')
  const hasMarks = speakerMarks(dump).length > 0

  if (!isAllowed)
    return 'Accessibility is not granted to Ombrel — enable it under System Settings → Privacy & Security → Accessibility.'
  if (running.length === 0)
    return 'No meeting app is running right now (Zoom, Teams, Meet, Lark, Webex, 腾讯会议, Slack huddle) — start or join a call, then run this again.'
  if (all(({ windows }) => windows === 0)) {
    const isHidden = reports.some(([app, { onScreen = 0 }]) => onScreen > 0 && !BROWSER_APP.test(app))
    return isHidden
      ? `${apps} has a window on screen but shows Ombrel nothing over Accessibility. This usually means the Accessibility grant went stale after an update: in System Settings → Privacy & Security → Accessibility, switch Ombrel off and on again (or remove it and add it back), then quit and reopen Ombrel. If it persists, quit and reopen the meeting app.`
      : `${apps} is running but has no window open on this screen right now — join the call (or bring its window to this Space), then run this again.`
  }
  if (all(({ windows, minimized }) => minimized >= windows))
    return 'The meeting window is minimized — Ombrel can only read it while it is on screen. Bring it back and run this again.'
  if (all(({ windows, minimized, collapsed }) => minimized + collapsed >= windows))
    return `${apps} is open but its window shows Ombrel almost nothing yet — that is what a floating mini-window (screen share), a window still loading, or the app not yet talking to Accessibility looks like. Ombrel has asked it to open up; bring the full meeting window to the front and run this again in a few seconds.`
  if (names.length > 0) return `Working — currently speaking: ${names.join(', ')}.`
  if (hasMarks)
    return 'Speaking markers exist but none resolved to a name — the label format has shifted. Send speaker-dump.txt to support. Chat and captions are left out of it, but it can still include participant names, so glance through it first.'
  if (!looksLikeMeeting(windows)) {
    const titles = reports.flatMap(([, { titles }]) => titles.map((title) => `"${title}"`)).join(', ')
    return `${apps} is open but no meeting window is showing (${titles || 'no titled windows'}) — join the call, then run this again.`
  }
  if (lastHeard) {
    const { names, minutesAgo } = lastHeard
    return `Working — nobody is speaking at this moment; last heard ${names.join(', ')} ${minutesAgo} min ago.`
  }
  const rows = dump.filter((line) => PARTICIPANT_ROW.test(line)).length
  const participants = rows > 0 ? ` with ${counted(rows, 'participant row')}` : ''
  return `The meeting window is visible${participants}, and nobody is marked as speaking right now — the marker only appears while someone talks. Run this again while someone is speaking. If it still finds nothing then, the app may have changed its labels: send speaker-dump.txt to support. Chat and captions are left out of it, but it keeps the window's labels and can include participant names, so glance through it first.`
}
