import { activeMeeting, endRecording, type StartArguments, startRecording } from '../recorder.ts'
import type { Skill } from './skill.ts'

export const noteTaker: Skill = {
  id: 'note-taker',
  name: 'Ombrel Notetaker',
  tools: {
    start_session: {
      about: 'Starts to record a meeting. Arguments: title, language, wiki.',
      run: (given) => startRecording(given as StartArguments),
    },
    end_session: {
      about: 'Ends the recording. Arguments: session_id, which may be "latest".',
      run: ({ session_id = 'latest' }) => {
        const meeting = activeMeeting()
        if (!meeting || (session_id !== 'latest' && session_id !== meeting.session_id)) {
          throw new Error('That meeting is not being recorded.')
        }
        endRecording('manual')
        return { ended: meeting.session_id }
      },
    },
  },
}
