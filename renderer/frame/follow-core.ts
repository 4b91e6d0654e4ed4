// Connects the main window to the core: loads the state of the connection every 15 seconds, and reacts to what the core sends.

import type { RecordingNotice } from '../../src/shared/contract/recording.ts'
import { SHARED_WIKI } from '../../src/shared/knowledge/page-place.ts'
import { showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'
import { together } from '../app/subscriptions.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

/** The buttons of notices. */
const TEXTS = {
  en: {
    review: 'Review',
    knowledge: 'Open Knowledge',
    settings: 'Open Settings',
    network: 'For your IT team',
    meeting: 'Open meeting',
    live: 'Live window',
  },
  zh: {
    review: '查看',
    knowledge: '打开知识库',
    settings: '打开设置',
    network: '给 IT 部门',
    meeting: '打开会议',
    live: '会议窗口',
  },
}

const REFRESH_MS = 15_000

/** Call this after the page has added its own listeners. Returns a function that stops everything. */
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
    ombrel.win.onChatPreset((text) => app.sendToChat({ text })),
    ombrel.snap.onAsk((ask) => app.sendToChat(typeof ask === 'string' ? { text: ask } : ask)),
    ombrel.palette.onOpenPage(({ wiki, relPath }) => app.openWikiPage(wiki, relPath)),
    ombrel.share.onOpenShared(() => {
      app.setView('wiki')
      useApp.setState({ wikiScopeSeed: SHARED_WIKI })
    }),
    ombrel.win.onOpenMeeting((id) => app.openMeeting(id)),
    ombrel.win.onOpenMeetingShare((id) => app.openMeetingShare(id)),
    ombrel.win.onOpenHandoff((handoff) => app.setToolsOpen(true, { tab: 'agents', handoff })),
    ombrel.team.onJoinLink((token) => {
      app.setPendingJoinToken(token)
      showSettings('settings-team')
    }),
    ombrel.win.onRecordingNotice((notice) => showActionToast(notice.text, 'warning', actionFor(notice))),
    ombrel.win.onPermissionNudge((text) =>
      showActionToast(text, 'warning', {
        label: TEXTS[languageNow()].review,
        run: () => app.setView('settings'),
      }),
    ),
  )
  // An invite link that was opened before the sign-in. Ombrel may have restarted since.
  if (app.pendingJoinToken) showSettings('settings-team')
  // This must come last: the core keeps its events for the main window until it gets this message.
  ombrel.win.ready()

  return () => {
    clearInterval(refreshing)
    stopListening()
  }
}

/** Tells the core that the onboarding is done, and shows it again if macOS has taken back a permission. */
function checkOnboarding() {
  const { onboarded, repeatOnboarding } = useApp.getState()
  if (!onboarded) return
  ombrel.onboarding.complete().catch(() => {})
  ombrel.onboarding.isNeededAgain().then(
    (needed) => needed && repeatOnboarding(),
    () => {},
  )
}

/** Returns the button of a notice, with which the user can do something about it. */
function actionFor({ action, meetingId }: RecordingNotice) {
  const app = useApp.getState()
  const texts = TEXTS[languageNow()]
  if (action === 'knowledge') return { label: texts.knowledge, run: () => app.setView('wiki') }
  if (action === 'settings') return { label: texts.settings, run: () => showSettings('settings-iphone') }
  if (action === 'network') {
    return { label: texts.network, run: () => void ombrel.tools.openWeb('/guides/network') }
  }
  if (meetingId) return { label: texts.meeting, run: () => app.openMeeting(meetingId) }
  return { label: texts.live, run: () => void ombrel.live.open() }
}
