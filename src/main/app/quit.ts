import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import { closeAllMcp } from '../connections/server-connections.ts'
import { cancelSignIn } from '../connections/server-sign-in.ts'
import { stopDictationForQuit } from '../dictation/dictation.ts'
import { removeUnfinishedExports } from '../foundation/export-data.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { endOtherReadings } from '../recording/screen/screen-reader.ts'
import { stopMonitorForQuit } from '../recording/speakers/speaker-monitor.ts'
import { closeLocalSearch } from '../search/local-search.ts'
import { closeVectorIndex } from '../search/meaning/vector-index.ts'
import { closeHelperStream } from '../service/audio-helper.ts'
import { stopMenuBarAgent } from '../service/supervision/menu-bar-agent.ts'
import { beginQuit } from '../windows/quitting.ts'
import { guardNotes, stay } from './quit-notes.ts'
import { quitsAnyway } from './quit-question.ts'
import { guardWork } from './quit-work.ts'

const SUMMARY = {
  en: {
    writing: 'Ombrel is still writing a meeting summary.',
    later:
      'It usually takes under a minute. If you quit now, the summary is finished the next time Ombrel opens.',
  },
  zh: {
    writing: 'Ombrel 还在写会议纪要。',
    later: '通常不到一分钟。如果现在退出，下次打开 Ombrel 时会接着写完。',
  },
}

let isConfirmed = false
let isAsking = false

/** Registers everything that happens when the application quits. The order matters. */
export function watchQuit(): void {
  desktop.on('before-quit', beginQuit)
  desktop.updates.on('quit-for-update', beginQuit)
  desktop.on('before-quit', stopDictationForQuit)
  desktop.on('before-quit', guardNotes)
  desktop.on('before-quit', guardWork)
  desktop.on('before-quit', guardSummaries)
  desktop.on('will-quit', closeLocalSearch)
  desktop.on('will-quit', closeHelperStream)
  desktop.on('will-quit', cancelSignIn)
  desktop.on('will-quit', closeAllMcp)
  desktop.on('will-quit', () => desktop.shortcuts.unregisterAll())
  desktop.on('will-quit', stopMonitorForQuit)
  desktop.on('will-quit', () => endOtherReadings(undefined, 'quit'))
  desktop.on('will-quit', closeVectorIndex)
  desktop.on('will-quit', removeUnfinishedExports)
}

/**
 * Asks the user before Ombrel quits while a summary is being written, since that would only be finished at the next
 * start.
 */
function guardSummaries(attempt: QuitAttempt): void {
  // One question at a time: an earlier check may already have stopped this quit.
  if (attempt.prevented) return
  if (isConfirmed || runningWork.summariesBeingWritten.length === 0) {
    // A running recording goes on after the application has quit, and the icon in the menu bar stays with it.
    if (!runningWork.isRecording) stopMenuBarAgent()
    return
  }
  attempt.prevent()
  if (!isAsking) void askToWait()
}

async function askToWait(): Promise<void> {
  isAsking = true
  const { writing, later } = SUMMARY[resolveUiLanguage()]
  isConfirmed = await quitsAnyway(writing, later)
  isAsking = false
  if (isConfirmed) {
    desktop.application.quit()
  } else {
    stay()
  }
}
