/*
 * Answers a page's requests for the state, the identity and a restart of the local service. A
 * restart is refused with an error for the user while a recording or a dictation is under way and
 * the service still answers; otherwise the supervision code carries it out.
 */
import type { DaemonRequests } from '../../../shared/contract/daemon.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { isRecordingOn, isUnderWay } from '../../foundation/running-work.ts'
import { getIdentity } from '../../service/local-service.ts'
import { getServiceStatus, restartLocalService } from '../../service/supervision/supervision.ts'
import type { HandlersOf } from './handlers.ts'

const STILL_RECORDING = {
  en: 'A meeting is being recorded — end it first, then restart.',
  zh: '正在录音——请先结束会议，再重新启动。',
}

const STILL_DICTATING = {
  en: 'A dictation is still running — end it first, then restart.',
  zh: '听写还在进行——请先结束，再重新启动。',
}

export const daemonHandlers: HandlersOf<DaemonRequests> = {
  'daemon:status': getServiceStatus,
  'daemon:identity': getIdentity,
  'daemon:restart': async () => {
    // Read once, before the status is awaited, so the refusal and its text rest on the same
    // reading. If both kinds of work are under way, the text about the recording wins.
    const isRecording = isRecordingOn()
    // A local service that doesn't answer can't end such work either, so it may be restarted.
    if ((isRecording || isUnderWay('dictation')) && (await getServiceStatus()).reachable) {
      throw new ErrorForUser(isRecording ? STILL_RECORDING : STILL_DICTATING)
    }
    await restartLocalService({ requireReachable: true })
  },
}
