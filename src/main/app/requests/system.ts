/*
 * Serves the requests that reach beyond a single feature: the local service, updates, windows, the
 * clipboard and opening things outside the application. Many entries pass a function on directly,
 * while those that take input from a page convert it first. Two entries hold logic of their own: a
 * restart is refused while work depends on the service, and a log is shown just from the log
 * folder.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { resolve, sep } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import type { HandoffContext, SystemRequests } from '../../../shared/contract/system.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { mainLogPath } from '../../foundation/log/file-log.ts'
import { openExternalSafe } from '../../foundation/network/links.ts'
import { isUnderWay, runningWork } from '../../foundation/running-work.ts'
import { keysHeldByOthers } from '../../foundation/system/global-keys.ts'
import { getIdentity } from '../../service/local-service.ts'
import { getStartupStatus } from '../../service/supervision/startup-status.ts'
import { getServiceStatus, restartLocalService } from '../../service/supervision/supervision.ts'
import { focusMainWindow, sendToMainWindow, setChatShown } from '../../windows/main-window.ts'
import { hidePopover, setPopoverHeight } from '../../windows/popover.ts'
import { completeOnboarding } from '../after-onboarding.ts'
import { needsOnboardingAgain } from '../repeat-onboarding.ts'
import { getUpdateState, relaunchForUpdate } from '../updater.ts'
import type { HandlersOf } from './handlers.ts'

const STILL_RECORDING = {
  en: 'A meeting is being recorded — end it first, then restart.',
  zh: '正在录音——请先结束会议，再重新启动。',
}
const STILL_DICTATING = {
  en: 'A dictation is still running — end it first, then restart.',
  zh: '听写还在进行——请先结束，再重新启动。',
}

export const systemHandlers: HandlersOf<SystemRequests> = {
  'startup:status': getStartupStatus,
  'daemon:status': getServiceStatus,
  'daemon:identity': getIdentity,
  'daemon:restart': async () => {
    // A recording that is still starting counts as one. If a dictation runs at the same time, the
    // recording decides which sentence is shown.
    const isRecording = runningWork.isRecording || runningWork.isStartInFlight
    // A local service that doesn't answer can't end such work either, so it may be restarted.
    if ((isRecording || isUnderWay('dictation')) && (await getServiceStatus()).reachable) {
      throw new ErrorForUser(isRecording ? STILL_RECORDING : STILL_DICTATING)
    }
    await restartLocalService({ requireReachable: true })
  },

  'update:state': getUpdateState,
  'update:relaunch': relaunchForUpdate,

  'onboarding:complete': completeOnboarding,
  'onboarding:isNeededAgain': needsOnboardingAgain,

  'win:focusMain': focusMainWindow,
  'win:setChatShown': (isShown) => setChatShown(flag(isShown)),
  'win:openMeeting': (id) => sendToMainWindow('open-meeting', text(id)),
  'win:openHandoff': (context) => {
    const { meetingId, meetingTitle, prompt } = record(context)
    // Built anew from three fields, so nothing else that the page sent gets to the main window.
    const handoff = { meetingId: text(meetingId), meetingTitle: text(meetingTitle), prompt: text(prompt) }
    sendToMainWindow('open-handoff', handoff satisfies HandoffContext)
    // Comes last, so the popover stays open if handing over throws.
    hidePopover()
  },
  'win:hidePopover': hidePopover,
  'win:setPopoverHeight': (height) => setPopoverHeight(Number(height)),

  'shortcuts:heldByOthers': keysHeldByOthers,
  'clipboard:write': (value) => desktop.clipboard.writeText(text(value)),
  'bot:openUrl': (url) => openExternalSafe(text(url)),
  'bot:openTerminal': () => {
    const opening = spawn('/usr/bin/open', ['-a', 'Terminal'], { stdio: 'ignore' })
    // `spawn` reports a program that can't be started through this event and not by throwing.
    // Without a listener, Node would throw the error as uncaught in the main process.
    opening.on('error', (error) => console.warn('[ipc] the Terminal could not be opened:', error))
  },
  'bot:revealLog': (path) => desktop.open.reveal(logFile(path)),
}

/** Returns the log file that a page asks for. If that isn't in the log folder, returns the main log. */
function logFile(asked: unknown): string {
  const logs = dataPath('logs')
  if (typeof asked === 'string') {
    // Resolves '..' before the comparison. Otherwise a path such as logs/../../secret.txt would
    // begin with the log folder and yet lead out of it.
    const path = resolve(asked)
    // The separator at the end keeps out neighbours with a similar name: 'logs-old/a.log' begins
    // with 'logs' but not with 'logs/'. The log folder itself doesn't match either.
    if (path.startsWith(logs + sep) && existsSync(path)) return path
  }
  // Reached for a value that isn't text, a path outside the folder and a file that doesn't exist,
  // so the user gets to see a log in these cases too.
  return mainLogPath()
}
