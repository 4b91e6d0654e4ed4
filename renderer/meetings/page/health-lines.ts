/*
 * Turns the flags recorded about a meeting into sentences in the language of the interface.
 * `healthLines` chooses the sentences, in a fixed order, and fills in the number of pauses and the
 * time of an unexpected end. The list is empty if no flag is set and nothing stalled.
 */
import type { MeetingHealth } from '../../../src/shared/contract/meetings.ts'
import { timeOfDay } from '../../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'

const TEXTS = {
  en: {
    noAudio: 'No audio was transcribed — check the meeting volume and permissions next time.',
    micOnly: "Recorded mic-only — the other side of the call wasn't captured.",
    noMic: 'Recorded without your microphone — only the other side was captured.',
    stalled: (times: number) =>
      times === 1
        ? 'Transcription paused once mid-meeting — a few captions may be missing.'
        : `Transcription paused ${times} times mid-meeting — some captions may be missing.`,
    // An empty `time` takes its "at" with it, so the sentence still reads well when the time isn't
    // known.
    ended: (time: string) =>
      `The recording stopped on its own${time && ` at ${time}`} — the transcription link was lost. Everything up to then is here.`,
    autoEnded: 'Wrapped up automatically after a few quiet minutes.',
  },
  zh: {
    noAudio: '没有转写到声音——下次请检查会议音量和权限。',
    micOnly: '只录到了麦克风——没录到通话的另一侧。',
    noMic: '没录到你的麦克风——只录到了通话的另一侧。',
    stalled: (times: number) => `会议中转写中断了 ${times} 次——可能少了几句话。`,
    ended: (time: string) => `录音${time && `在 ${time} `}自己停了——转写的连接断了。在那之前的内容都在这里。`,
    autoEnded: '安静了几分钟后，已自动结束。',
  },
}

/** Returns what the user should know about problems during the recording. */
export function healthLines(health: MeetingHealth, language: InterfaceLanguage): string[] {
  const { noAudio, micOnly, noMic, stalls, endedUnexpectedly, endedAt, autoEnded } = health
  const texts = TEXTS[language]
  // Without any audio, the lines on a missing side would add nothing, and an unexpected end rules
  // out the line on the automatic one. The filter removes only `false`, so the flags have to be
  // real booleans: an undefined one would stay in the list.
  return [
    noAudio && texts.noAudio,
    !noAudio && micOnly && texts.micOnly,
    !noAudio && noMic && texts.noMic,
    stalls > 0 && texts.stalled(stalls),
    endedUnexpectedly && texts.ended(clockTime(endedAt)),
    !endedUnexpectedly && autoEnded && texts.autoEnded,
  ].filter((line) => line !== false)
}

/** Returns a time such as "14:05"; empty if it isn't known. */
function clockTime(iso?: string): string {
  // A missing time and an unreadable one both give an invalid date, whose `getTime` is NaN.
  const date = new Date(iso ?? Number.NaN)
  return Number.isNaN(date.getTime()) ? '' : timeOfDay(date)
}
