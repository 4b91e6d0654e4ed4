// Answers questions about the running meeting. The user types them, or clicks on a question in the transcript. Only the last
// question and its answer are kept.

import { create } from 'zustand'
import type { KnowledgeScope, TranscriptSegment } from '../../../src/shared/contract/meetings.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { displaySpeaker } from '../../../src/shared/meetings/display-speaker.ts'
import { UNTITLED_MEETING } from '../../../src/shared/meetings/meeting-titles.ts'
import { MARKS_FOR_MODELS } from '../../../src/shared/meetings/own-notes.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { modelErrorText } from '../../../src/shared/model-failure.ts'
import { languageOfText } from '../../../src/shared/words/language-of-text.ts'
import { ombrel } from '../../ombrel.ts'
import { askAboutTranscript, NO_ANSWER } from '../../transcript/ask-about-transcript.ts'
import { segmentStart } from '../../transcript/segment-times.ts'
import { languageNow } from '../../ui/language.ts'
import { useNotes } from '../notes/notes.ts'
import { useLive } from '../recording.ts'
import { withRefs } from './answer-refs.ts'
import { type AskRef, type AskSourceBlock, fetchDocs, fetchKnowledge, fetchMeetings } from './ask-sources.ts'

export interface AskAnswer {
  question: string
  answer?: string
  refs?: AskRef[]
  error?: string
}

export const isThinking = ({ answer, error }: AskAnswer) => answer === undefined && !error

interface Ask {
  /** The meeting that the question and the scope belong to. */
  sessionId: string | null
  asked: AskAnswer | null
  /** The part of the user's knowledge that is searched, as chosen for this meeting; null for all of it. */
  scope: KnowledgeScope | null
}

const BLANK: Ask = { sessionId: null, asked: null, scope: null }

export const useAsk = create<Ask>(() => BLANK)

/** Call this when the live window shows a meeting. The last question is forgotten only if this is another meeting. */
export async function openQuestions(sessionId: string): Promise<void> {
  if (useAsk.getState().sessionId === sessionId) return
  useAsk.setState({ ...BLANK, sessionId })
  const scope = await ombrel.meetings.knowledgeScope(sessionId).catch(() => null)
  if (useAsk.getState().sessionId === sessionId) useAsk.setState({ scope })
}

export function dismissAnswer(): void {
  useAsk.setState({ asked: null })
}

/** Answers a question that the user has typed. Both are also added to the chat with the assistant. */
export async function askQuestion(typed: string): Promise<void> {
  const question = typed.trim()
  if (!question) return
  const title = useLive.getState().live?.state.session?.title
  const answer = await answerTo(question, `QUESTION: ${question}`)
  if (answer) ombrel.bot.logExchange(placeOf(question, title), question, answer).catch(() => {})
}

/** Answers a question that somebody has asked in the meeting. */
export async function answerQuestion(heard: string): Promise<void> {
  const question = heard.trim()
  const { asked } = useAsk.getState()
  // The user has clicked twice, and the answer is already on its way.
  if (asked?.question === question && isThinking(asked)) return
  await answerTo(question, `QUESTION HEARD IN THE MEETING: ${question}\nAnswer it for the user.`)
}

const placeOf = (question: string, title?: string) =>
  textIn(languageOfText(question), {
    en: `asked during the live meeting "${title || 'untitled meeting'}"`,
    zh: `会议进行中《${shownTitle(title || UNTITLED_MEETING, 'zh')}》提问`,
  })

async function answerTo(question: string, request: string): Promise<string> {
  const asked: AskAnswer = { question }
  useAsk.setState({ asked })
  // If the user has asked something else in the meantime, this outcome is ignored.
  const settle = (outcome: Partial<AskAnswer>) =>
    useAsk.setState((now) => (now.asked === asked ? { asked: { ...asked, ...outcome } } : {}))
  const { session } = useLive.getState().live?.state ?? {}
  const [knowledge, docs, meetings] = await Promise.all([
    fetchKnowledge(question, useAsk.getState().scope),
    fetchDocs(question, session),
    fetchMeetings(question, session),
  ])
  const segments = useLive.getState().live?.segments ?? []
  const { notes } = useNotes.getState()
  try {
    const reply = await askAboutTranscript(question, linesOf(segments), (said) => {
      const context = buildContext(said, notes)
      return ombrel.assist.chat(
        [
          { role: 'system', content: ASK_SYSTEM + refsHint(knowledge, docs, meetings) },
          { role: 'user', content: `${context}${meetings.text}${docs.text}${knowledge.text}\n\n${request}` },
        ],
        { fast: true },
      )
    })
    const offered = [...meetings.refs, ...knowledge.refs, ...docs.refs]
    const { answer, refs } = withRefs(reply, offered, segments, session?.startedAt)
    settle({ answer: answer || NO_ANSWER[languageNow()], refs })
    return answer
  } catch (error) {
    settle({ error: modelErrorText(error, languageNow()) })
    return ''
  }
}

function linesOf(segments: readonly TranscriptSegment[]): string[] {
  return segments.map((segment) => {
    const start = segmentStart(segment.time)
    return `${start && `[${start}] `}${displaySpeaker(segment)}: ${segment.text}`
  })
}

function buildContext(said: string, notes: string): string {
  return `TRANSCRIPT:\n${said || '(nothing yet)'}${notes.trim() && `\n\nMY NOTES:\n${notes.trim()}`}`
}

const ASK_SYSTEM = [
  'You are Ombrel, a concise meeting assistant.',
  "Answer only from what you are given: the live transcript, the user's notes and, when present, the EARLIER MEETINGS, KNOWLEDGE BASE and ATTACHED DOCUMENTS excerpts.",
  "A question about an earlier discussion is answered from the earlier meeting's summary, not from today's transcript.",
  'Be brief and concrete, and say plainly when the context does not hold the answer.',
  'RECENCY: transcript lines are in time order. When the meeting changes its mind, the later statement is the answer; what is said in this meeting overrides older knowledge-base or document excerpts. Say in a few words what it replaced.',
  MARKS_FOR_MODELS,
  'LANGUAGE: always reply in the primary language of the meeting, even when the question is in another one. Keep proper nouns and mixed-language fragments as they are.',
].join(' ')

function refsHint(knowledge: AskSourceBlock, docs: AskSourceBlock, meetings: AskSourceBlock): string {
  const present = [
    meetings.refs.length > 0 && 'EARLIER MEETINGS',
    knowledge.text && 'KNOWLEDGE BASE',
    docs.text && 'ATTACHED DOCUMENTS',
  ].filter(Boolean)
  const excerpts = present.length > 0
  return [
    excerpts && `You may also use the ${present.join(' and ')} excerpts when relevant.`,
    'End the answer with ONE final line "SOURCES: " followed by what the answer rests on, comma-separated, at most 3: a transcript time exactly as written in brackets (e.g. 12:03)',
    excerpts && 'or the id of an excerpt that you used (M1, K1, D2)',
    '— or "SOURCES: none" when nothing specific supports it. Never mention sources inside the answer itself.',
  ]
    .filter(Boolean)
    .map((part) => ` ${part}`)
    .join('')
}
