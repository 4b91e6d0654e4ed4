// What Home leaves out for now: each part appears once the core answers it and the screens that it opens exist.

import { hasLanded } from '../../src/shared/contract/to-come.ts'
import { DIALOGS, hasScreen } from '../app/screens.tsx'

const dictation = hasLanded('dictation:trigger')
const snap = hasLanded('snap:start')

export const OFFERED = {
  captureLine: hasLanded('home:captureStats'),
  recording: hasLanded('recording:stop'),
  calendar: hasLanded('calendar:upcoming') && hasLanded('calendar:record'),
  recordingSetup: DIALOGS.setup !== undefined,
  dictation,
  snap,
  shortcuts: dictation && snap,
  firstSteps:
    hasLanded('meetings:list') &&
    hasLanded('agents:list') &&
    hasScreen('chat') &&
    DIALOGS.setup !== undefined &&
    DIALOGS.tools !== undefined,
  pad: hasLanded('todos:list'),
  commitments: hasLanded('meetings:openActions'),
  recentMeetings: hasLanded('meetings:list'),
}
