import { pastMeetings, readMeeting } from '../meeting-files.ts'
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
    past_meetings: {
      about: 'Lists the recorded meetings, the newest first. Arguments: query, for words of the title.',
      run: ({ query = '' }) => ({ meetings: pastMeetings(String(query)) }),
    },
    get_session: {
      about:
        'Returns the transcript and the notes of a meeting. Arguments: session_id, as past_meetings returns it, or "latest".',
      run: ({ session_id = 'latest' }) => {
        const id = session_id === 'latest' ? pastMeetings()[0]?.session_id : String(session_id)
        const meeting = id && readMeeting(id)
        if (!meeting) throw new Error('There is no such meeting.')
        return meeting
      },
    },
  },
}
