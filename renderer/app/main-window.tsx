/*
 * Draws the main window. A gate computed from the app's store picks one of four screens, and the
 * toasts are drawn beside it whichever it is. One of the four is the frame, which puts together
 * the sidebar, the current view and the dialogs. These too follow from the store, so nothing is
 * passed down as props.
 */
import { Suspense, useEffect } from 'react'
import { PermissionsScreen } from '../permissions/permissions-screen.tsx'
import { LoginScreen } from '../sign-in/login-screen.tsx'
import { ErrorBoundary } from './error-boundary.tsx'
import { followCore } from './follow-core.ts'
import { gate } from './gate.ts'
import { OfflineBanner } from './offline-banner.tsx'
import { DIALOGS, VIEWS } from './screens.tsx'
import { Sidebar } from './sidebar.tsx'
import { StartupLoadingScreen } from './startup-loading-screen.tsx'
import { useApp } from './store.ts'
import { ActionToast } from './toast.tsx'
import { useAgentOffer } from './use-agent-offer.ts'

const SCREENS = {
  starting: StartupLoadingScreen,
  'sign-in': LoginScreen,
  onboarding: PermissionsScreen,
  frame: Frame,
}

export function MainApp() {
  const Screen = SCREENS[useApp(gate)]
  useEffect(followCore, [])
  return (
    <>
      <Screen />
      <ActionToast />
    </>
  )
}

function Frame() {
  const view = useApp((app) => app.view)
  const isOffline = useApp((app) => !app.daemon.reachable)
  // Undefined for a view without an entry, and the card then stays empty. The error boundary has
  // the view as its key, so an error in one view is gone once another opens.
  const current = VIEWS.find((entry) => entry.view === view)
  return (
    <div className="drag-region flex h-full bg-canvas">
      <Sidebar />
      <main className="flex min-w-0 flex-1 flex-col gap-2 py-2 pr-2">
        {isOffline && <OfflineBanner />}
        <div className="no-drag min-h-0 flex-1 overflow-hidden rounded-lg bg-surface shadow-card">
          {current?.Screen && (
            <ErrorBoundary key={view} label={current.label}>
              <Suspense>
                <current.Screen />
              </Suspense>
            </ErrorBoundary>
          )}
        </div>
      </main>
      <OpenDialog />
    </div>
  )
}

function OpenDialog() {
  const toolsOpen = useApp((app) => app.toolsOpen)
  const setupOpen = useApp((app) => app.setupOpen)
  // This offer gives way to the tools and setup dialogs: it is drawn only while both are closed.
  const { agents, closeOffer } = useAgentOffer(useApp((app) => app.onboarded))
  return (
    <Suspense>
      {toolsOpen && DIALOGS.tools && <DIALOGS.tools />}
      {setupOpen && DIALOGS.setup && <DIALOGS.setup />}
      {agents && !toolsOpen && !setupOpen && DIALOGS.connectAgents && (
        <DIALOGS.connectAgents agents={agents} onClose={closeOffer} />
      )}
    </Suspense>
  )
}
