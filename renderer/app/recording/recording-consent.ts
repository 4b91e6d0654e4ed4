import { ombrel } from '../../ombrel.ts'
import { createSaved } from '../use-saved.ts'

/** How recordings begin, and what the user has allowed them. */
export const recordingConsent = createSaved({
  load: ombrel.settings.getRecordingConsent,
  save: ombrel.settings.setRecordingConsent,
})
