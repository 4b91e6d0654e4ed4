// Decides which banners the live window shows, about problems of the recording and about what the user should do.

import type {
  ActiveSession,
  RecordingHealthFlags,
  RecordingUpdate,
} from '../../src/shared/contract/recording.ts'
import { timeLeft } from '../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

export interface Banner {
  /** There is at most one banner about each of these. */
  about: 'consent' | 'system-audio' | 'microphone' | 'speakers' | 'silence' | 'health'
  text: string
  /** A countdown after the text, which changes every second. */
  timeLeft?: string
  tone: 'neutral' | 'accent' | 'danger'
}

const NO_AUDIO_AFTER_MS = 25_000
const STALLED_AFTER_MS = 90_000

/** `heardAt` is when the transcript last changed. */
export function bannersOf(
  live: RecordingUpdate,
  consentHint: boolean,
  heardAt: number,
  now: number,
  language: InterfaceLanguage,
): Banner[] {
  const { session } = live.state
  if (!session) return []
  const texts = TEXTS[language]
  const banners: Banner[] = []
  const warn = (about: Banner['about'], text: string, tone: Banner['tone'] = 'accent') =>
    banners.push({ about, text, tone })

  if (consentHint) warn('consent', texts.consent, 'neutral')
  if (session.systemAudioOk === false) warn('system-audio', texts.micOnly)
  if (session.micOk === false)
    warn('microphone', session.micIssue === 'unavailable' ? texts.micBusy : texts.micForbidden)
  if (session.namesMissing) warn('speakers', texts.noNames, 'neutral')

  const { silenceWrapAt } = session
  if (silenceWrapAt !== undefined)
    banners.push({
      about: 'silence',
      text: texts.silence,
      timeLeft: timeLeft(silenceWrapAt - now, language),
      tone: 'accent',
    })

  const health = session.health ?? earlyHealth(session, live.segments.length > 0, heardAt, now)
  if (health.daemonLost) warn('health', texts.lost, 'danger')
  // The banner with the countdown already says that nobody speaks.
  else if (silenceWrapAt !== undefined) return banners
  else if (health.noAudio) warn('health', texts.noAudio)
  else if (health.stalled) warn('health', texts.stalled)
  return banners
}

const TEXTS = {
  en: {
    consent: "Ombrel doesn't tell the others you're recording — say so if you haven't.",
    micOnly: 'Recording mic-only — system audio unavailable',
    micBusy:
      "Couldn't open your microphone — another app may be using it (Bluetooth headset in call mode). Only the other side is being recorded; end and restart once it's free.",
    micForbidden: 'Microphone permission is off — only the other side of the call is being recorded',
    noNames:
      "Speaker names are missing — the helper that reads them from the meeting window isn't working. Everything said is still recorded.",
    silence: 'No one has spoken for 5 minutes — wrapping up in',
    // Not "paused": after a crash nothing records any more, and whoever waits loses the rest of the meeting.
    lost: "Ombrel's recorder isn't responding — this recording may have stopped. Everything captured so far is saved; if it doesn't recover in a moment, start a new one.",
    noAudio:
      "No audio coming through yet — check the meeting volume, mic/system-audio permissions, and that you're online.",
    stalled: 'No new captions for a while — the room may be quiet, or transcription is reconnecting.',
  },
  zh: {
    consent: 'Ombrel 不会告诉别人你在录音——还没说的话，请告诉大家。',
    micOnly: '只录到了麦克风——听不到系统声音',
    micBusy:
      '打不开你的麦克风——可能有别的应用在用（蓝牙耳机在通话模式）。现在只录下了对方的声音；麦克风空出来后请结束并重新开始。',
    micForbidden: '没有麦克风权限——只录下了通话的另一侧',
    noNames: '没有说话人的名字——从会议窗口读取名字的程序没在工作。说的话都还在录。',
    silence: '5 分钟没人说话了——自动结束还剩',
    lost: 'Ombrel 的录音程序没有回应——这场录音可能已经停了。已经录到的内容都已保存；过一会儿还没恢复的话，请重新开始录音。',
    noAudio: '还没听到声音——检查会议音量、麦克风和系统录音权限，以及网络。',
    stalled: '有一会儿没有新的转写了——可能没人说话，也可能转写正在重新连接。',
  },
}

/** Checks the recording here, because the core doesn't do so in its first seconds. */
function earlyHealth(
  { startedAt = '' }: ActiveSession,
  hasSegments: boolean,
  heardAt: number,
  now: number,
): RecordingHealthFlags {
  return {
    noAudio: !hasSegments && now - Date.parse(startedAt) > NO_AUDIO_AFTER_MS,
    stalled: hasSegments && now - heardAt > STALLED_AFTER_MS,
    daemonLost: false,
  }
}
