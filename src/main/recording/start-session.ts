// Asks the local service to start a recording, and reads its answer.

import type { RecordingStartOptions } from '../../shared/contract/recording.ts'
import { errMsg } from '../../shared/text.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { readSetting, resolveUiLanguage } from '../foundation/settings.ts'
import { reportError } from '../gateway/error-reports.ts'
import { personalVocabulary } from '../knowledge/personal-vocabulary.ts'
import { callSkill } from '../service/skills.ts'
import { hasTimedOut } from '../service/tool-client.ts'
import { failPendingStart } from './pending-start.ts'
import { recorder } from './recorder.ts'
import { startFailure, startFailureText } from './start-failure.ts'

const START_SESSION_TIMEOUT_MS = 75_000
/**
 * After this long without speech the local service ends a recording by itself. `silence-watch.ts` normally ends it
 * earlier.
 */
const SERVICE_SILENCE_SECS = 900

export interface StartAnswer {
  status: string
  /** Empty when the local service has created no session. */
  sessionId: string
  captureMode: string
  errorCode: string
  errorMessage: string
  error: string
  sourcesFailed: { kind: string; code: string; message: string }[]
}

export async function startSession(title: string, options: RecordingStartOptions): Promise<StartAnswer> {
  const { language = 'en', wiki = 'work', alsoSpoken = [], summaryLanguage } = options
  const hotwords = await personalVocabulary().catch(() => [])
  const wanted = {
    title,
    language,
    wiki,
    silence_timeout_secs: SERVICE_SILENCE_SECS,
    ...(hotwords.length > 0 && { hotwords }),
    ...(alsoSpoken.length > 0 && { also_spoken: alsoSpoken.slice(0, 2) }),
    ...(summaryLanguage && { summary_language: summaryLanguage }),
  }
  try {
    const answer = readAnswer(
      await callSkill('note-taker', 'start_session', wanted, START_SESSION_TIMEOUT_MS),
    )
    recorder.startAnswered()
    return answer
  } catch (error) {
    // The local service may start the recording all the same. The poll then recognises it by its title as our own.
    recorder.startUnanswered(title)
    failPendingStart(startFailureText(error))
    reportError('start', hasTimedOut(error) ? 'skill_timeout' : 'skill_call_failed', errMsg(error))
    throw startFailure(error)
  }
}

function readAnswer(answer: Record<string, unknown>): StartAnswer {
  const { status, session_id, id, capture_mode, error_code, error_message, error, sources_failed } = answer
  return {
    status: text(status),
    sessionId: text(session_id || id),
    captureMode: text(capture_mode),
    errorCode: text(error_code) || 'audio_start_failed',
    errorMessage: text(error_message).trim(),
    error: typeof error === 'string' ? error.trim() : '',
    sourcesFailed: list(sources_failed)
      .map(record)
      .map(({ kind, code, message }) => ({ kind: text(kind), code: text(code), message: text(message) })),
  }
}

/** The language for a meeting whose language nobody has chosen. */
export function usualMeetingLanguage(): string {
  return readSetting('defaultLanguage') ?? resolveUiLanguage()
}
