// What the main window asks the core for again and again, and what it does when the core pushes something to it.

import type { RecordingNotice } from '../../src/shared/contract/recording.ts'
import { SHARED_WIKI } from '../../src/shared/knowledge/page-place.ts'
import { showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'
import { together } from '../app/subscriptions.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'

const REFRESH_MS = 15_000

/** Call it once the page's own listeners are in place; it answers the function that ends it. */
export function followCore(): () => void {
  const app = useApp.getState()
  checkOnboarding()
  const refreshing = setInterval(() => void app.refreshConnection(), REFRESH_MS)

  const stopListening = together(
    app.subscribeStartup(),
    app.subscribeLive(),
    app.subscribeUpdate(),
    ombrel.account.onConnectionsChanged(() => void app.refreshConnection()),
    ombrel.account.onWaits((sentence) => showActionToast(sentence, 'warning')),
    ombrel.win.onOpenChat(() => app.setView('chat')),
    ombrel.win.onChatPreset((text) => app.sendToChat(text)),
    ombrel.snap.onAsk((ask) =>
      typeof ask === 'string' ? app.sendToChat(ask) : app.sendToChat(ask.text, ask.images),
    ),
    ombrel.palette.onOpenPage(({ wiki, relPath }) => app.openWikiPage(wiki, relPath)),
    ombrel.share.onOpenShared(() =>
      useApp.setState({ view: 'wiki', wikiScopeSeed: SHARED_WIKI, selectedMeetingId: null }),
    ),
    ombrel.win.onOpenMeeting((id) => app.openMeeting(id)),
    ombrel.win.onOpenMeetingShare((id) => app.openMeetingShare(id)),
    ombrel.win.onOpenHandoff((handoff) => app.setToolsOpen(true, { tab: 'agents', handoff })),
    ombrel.team.onJoinLink((token) => {
      app.setPendingJoinToken(token)
      showSettings('settings-team')
    }),
    ombrel.win.onRecordingNotice((notice) => showActionToast(notice.text, 'warning', answerTo(notice))),
    ombrel.win.onPermissionNudge((text) =>
      showActionToast(text, 'warning', { label: 'Review', run: () => app.setView('settings') }),
    ),
  )
  // An invitation waits for the sign-in, for which Ombrel may have started again.
  if (app.pendingJoinToken) showSettings('settings-team')
  // Only now: until this message the core holds back what it pushes to the main window.
  ombrel.win.ready()

  return () => {
    clearInterval(refreshing)
    stopListening()
  }
}

/** The core learns that the onboarding is done, and tells whether a grant has been lost since. */
function checkOnboarding() {
  const { onboarded, regateOnboarding } = useApp.getState()
  if (!onboarded) return
  ombrel.onboarding.complete().catch(() => {})
  ombrel.onboarding.needsRegate().then(
    (needed) => needed && regateOnboarding(),
    () => {},
  )
}

/** What the user can do about a notice. */
function answerTo({ action, meetingId }: RecordingNotice) {
  const app = useApp.getState()
  if (action === 'knowledge') return { label: 'Open Knowledge', run: () => app.setView('wiki') }
  if (action === 'settings') return { label: 'Open Settings', run: () => showSettings('settings-iphone') }
  if (action === 'network') {
    return { label: 'For your IT team', run: () => void ombrel.tools.openWeb('/guides/network') }
  }
  if (meetingId) return { label: 'Open meeting', run: () => app.openMeeting(meetingId) }
  return { label: 'Live window', run: () => void ombrel.live.open() }
}
