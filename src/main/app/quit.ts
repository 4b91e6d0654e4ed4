/*
 * Decides what runs, and in which order, when the application quits, and tells the user what
 * outlives it. Listeners of `before-quit` can still hold the quit back; those of `will-quit` close
 * connections, indexes and helpers. A recording outlives the application, so both the text for the
 * user and the fate of the menu bar icon depend on `runningWork.isRecording`.
 */
import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import { textIn } from '../../shared/interface-language.ts'
import { closeAllMcp } from '../connections/server-connections.ts'
import { cancelSignIn } from '../connections/server-sign-in.ts'
import { stopDictationForQuit } from '../dictation/dictation.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { keepListForNextStart } from '../knowledge/page-list.ts'
import { endScreenReading } from '../recording/screen/screen-reader.ts'
import { stopMonitorForQuit } from '../recording/speakers/speaker-monitor.ts'
import { closeLocalSearch } from '../search/local-search.ts'
import { closeVectorIndex } from '../search/meaning/vector-index.ts'
import { closeHelperStream } from '../service/audio-helper.ts'
import { stopMenuBarAgent } from '../service/supervision/menu-bar-agent.ts'
import { beginQuit } from '../windows/quitting.ts'
import { removeUnfinishedExports } from './export-data.ts'
import { waitBeforeQuit } from './quit-reasons.ts'

/** Registers everything that happens when the application quits. The order matters. */
export function watchQuit(): void {
  desktop.on('before-quit', beginQuit)
  desktop.updates.on('quit-for-update', beginQuit)
  desktop.on('before-quit', stopDictationForQuit)
  // May prevent the quit. When the waiting is over it quits anew, so the `before-quit` listeners
  // can run several times before Ombrel really ends.
  desktop.on('before-quit', waitBeforeQuit)
  // Has to come after `waitBeforeQuit`, because it reads `attempt.prevented`. Registered earlier,
  // it would remove the icon although Ombrel stays open.
  desktop.on('before-quit', stopMenuBarIcon)
  desktop.on('will-quit', closeLocalSearch)
  desktop.on('will-quit', closeHelperStream)
  desktop.on('will-quit', cancelSignIn)
  desktop.on('will-quit', closeAllMcp)
  desktop.on('will-quit', () => desktop.shortcuts.unregisterAll())
  desktop.on('will-quit', stopMonitorForQuit)
  desktop.on('will-quit', () => endScreenReading('quit'))
  desktop.on('will-quit', closeVectorIndex)
  desktop.on('will-quit', keepListForNextStart)
  desktop.on('will-quit', removeUnfinishedExports)
}

/** Tells the user what goes on after the application has quit. The text is empty if nothing does. */
export function whatGoesOn(): string {
  if (!runningWork.isRecording) return ''
  return textIn(resolveUiLanguage(), {
    en: 'The recording goes on. To end it, start Ombrel again.',
    zh: '录音还在继续。要结束录音，请重新启动 Ombrel。',
  })
}

/** The icon in the menu bar stays with a recording that goes on. */
function stopMenuBarIcon(attempt: QuitAttempt): void {
  // A quit that was held back leaves the icon alone; the later quit that goes through gets here
  // again.
  if (!attempt.prevented && !runningWork.isRecording) stopMenuBarAgent()
}
