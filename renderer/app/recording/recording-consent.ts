import { ombrel } from '../../ombrel.ts'
import { createSavedSettings } from '../saved-settings.ts'

/** The settings for how a recording starts, and for what the user allows it to record. */
export const recordingConsent = createSavedSettings({
  load: ombrel.settings.getRecordingConsent,
  save: ombrel.settings.setRecordingConsent,
})
