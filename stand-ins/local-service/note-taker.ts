/*
 * Turns HTTP requests into calls on the recorder, which holds the one running meeting. Requests
 * for its events, stop or language must name that meeting, while notes can also be written after
 * it has ended, since only its folder has to exist.
 */
import { json, type Reply, type Request, type Routes } from '../serving.ts'
import { writeNotes } from './meeting-files.ts'
import { activeMeeting, endRecording, listen, loseRecording, say, switchLanguage } from './recorder.ts'

/** Wraps the answer to a request so that it is only given for the meeting that is being recorded. */
function whileRecording(answer: (request: Request) => Reply): (request: Request, id: string) => Reply {
  return (request, id) => {
    // With no meeting running, the left side is undefined, which equals no id, so the request gets
    // the 404.
    if (activeMeeting()?.session_id === id) return answer(request)
    return json({ error: 'unknown_session', message: `${id} is not being recorded.` }, 404)
  }
}

const done = json({ ok: true })

export const noteTakerRoutes: Routes = {
  'GET /v1/note-taker/audio/active': () => {
    const meeting = activeMeeting()
    return json({ sessions: meeting ? [meeting] : [] })
  },
  'GET /v1/note-taker/(.+)/audio/events': whileRecording(() => ({ events: listen })),
  'POST /v1/note-taker/(.+)/audio/stop': whileRecording(() => {
    // Must come before endRecording, after which activeMeeting() is null. This is real time,
    // whatever the pace: 90.4 seconds give stop_requested_90s.
    const seconds = Math.round((Date.now() - Date.parse(activeMeeting()!.started_at)) / 1000)
    endRecording(`stop_requested_${seconds}s`)
    return done
  }),
  'POST /v1/note-taker/(.+)/audio/lang': whileRecording(({ fields }) => {
    switchLanguage(String(fields.language))
    return done
  }),
  'PUT /v1/note-taker/(.+)/notes.md': ({ body }, id) =>
    writeNotes(id, body)
      ? done
      : json({ error: 'unknown_session', message: `There is no meeting ${id}.` }, 404),

  // With these requests, a test changes the running meeting.
  'POST /stand-in/say': ({ fields }) => {
    // Without a label the sentence counts as sound of the call; only 'mic' puts it on channel 0.
    say(String(fields.text), String(fields.label ?? 'system'))
    return done
  },
  'POST /stand-in/end': ({ fields }) => {
    endRecording(String(fields.reason))
    return done
  },
  'POST /stand-in/lose': () => {
    loseRecording()
    return done
  },
}
