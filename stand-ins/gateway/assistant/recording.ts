// Starts and ends recordings. Nobody may be recorded at a time that the user has ruled out, so only a message that says nothing
// else does that: "Start recording", but not "Start recording at 9".

import { textIn } from '../../../src/shared/interface-language.ts'
import { doAndTell, type Move } from './move.ts'
import { NOT_RECORDING } from './results.ts'
import type { Talk } from './talk.ts'

export const ASKS_TO_START = [
  /^(?:please |can you |could you )?(?:(?:start|begin) (?:(?:a |the )?record(?:ing)?|(?:the )?meeting notes)|record)(?: (?:it|this|(?:this |the |my |our )?(?:meeting|call)))?(?:,? (?:now|please|thanks|thank you))*[.!?]*$/i,
  /^(?:请|帮我|现在|马上)*(?:开始(?:录音|录制|记录|录)|录音?)(?:一下)?(?:这个|这场)?(?:会议|会)?吧?(?:[，, ]*谢谢)?[。！!]*$/,
]
export const ASKS_TO_END = [
  /^(?:please |can you |could you )?(?:(?:stop|end|finish) (?:the )?(?:record(?:ing)?|meeting)|(?:don['’]?t|do not) record)(?: (?:it|this|me|us|(?:this |the )?(?:meeting|call)))?(?: now| please)*[.!?]*$/i,
  /^(?:请|帮我|现在|马上)*(?:停止|结束|停|别|不要)(?:录音|录制|记录|录|会议)了?[吧。！!]*$/,
]
export const SPEAKS_OF_RECORDING = [
  /\b(?:start|begin|stop|end|finish) (?:\w+ ){0,2}record|\b(?:don['’]?t|do not|never|should i|do i|can i|do you|can you|will you) record\b|^(?:please )?record\b/i,
  /(?:开始|停止|结束|别|不要|会(?:一直|自动)|怎么|能不能|该不该|要不要).{0,3}录|录一下/,
]

export function startRecording(talk: Talk): Move {
  // Nobody may be there when a scheduled task is due.
  if (talk.isTask) return howToRecord(talk)
  const meeting = talk.language === 'zh' ? { language: 'zh' } : {}
  return record(talk, 'start_session', meeting)
}

export function endRecording(talk: Talk): Move {
  // If the message seems to name a meeting, the application tells about that one, and not whether another is being recorded.
  if (/MEETING (?:IN PROGRESS|REFERENCE)/.test(talk.context)) {
    return record(talk, 'end_session', { session_id: 'latest' })
  }
  return textIn(talk.language, NOT_RECORDING)
}

const record = (talk: Talk, tool: string, args: Record<string, unknown>) =>
  doAndTell(talk, 'call_skill', { skill_id: 'note-taker', tool_name: tool, arguments: args })

export const howToRecord = ({ language }: Talk): Move =>
  textIn(language, {
    en: 'I can only start a recording right away, when you say “Start recording”, and end it when you say “Stop recording”. For later, I can remind you.\n\n>>> Remind me to start recording',
    zh: '我只能马上开始录音：你说「开始录音」我就录，说「停止录音」我就停。要晚点录，我可以到时候提醒你。\n\n>>> 提醒我开始录音',
  })
