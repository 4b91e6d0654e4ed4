/*
 * Hands its one request directly to `runSpeakerDiagnostic` and answers with what that returns.
 */
import type { SpeakerRequests } from '../../../shared/contract/speakers.ts'
import { runSpeakerDiagnostic } from '../../recording/speakers/speaker-diagnosis.ts'
import type { HandlersOf } from './handlers.ts'

export const speakerHandlers: HandlersOf<SpeakerRequests> = {
  'speakers:diagnose': runSpeakerDiagnostic,
}
