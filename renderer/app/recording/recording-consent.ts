import { ombrel } from '../../ombrel.ts'
import { createSaved } from '../use-saved.ts'

/** The settings for how a recording starts, and for what the user allows it to record. */
export const recordingConsent = createSaved({
  load: ombrel.settings.getRecordingConsent,
  save: ombrel.settings.setRecordingConsent,
})
