/*
 * Builds the main window: gate picks one of four stages from the state of the app, and the last of
 * them, Frame, shows the sidebar with the current view and any open dialog. MainApp stays mounted
 * through all stages, so the connection to the core and the toast don't depend on which one is
 * shown. Code that is loaded late is fetched ahead while there is time for it.
 */
import { Suspense, useEffect } from 'react'
import { ErrorBoundary } from '../app/error-boundary.tsx'
import { lateScreen } from '../app/late-screen.tsx'
import { useApp } from '../app/store.ts'
import { ActionToast } from '../app/toast.tsx'
import { useConnectOffer } from '../tools/ai-apps/use-connect-offer.ts'
import { followCore } from './follow-core.ts'
import { gate } from './gate.ts'
import { OfflineBanner } from './offline-banner.tsx'
import { DIALOGS, SCREENS, VIEWS } from './screens.tsx'
import { Sidebar } from './sidebar.tsx'
import { StartupLoadingScreen } from './startup-loading-screen.tsx'

// These two screens are rarely needed, so the window doesn't load their code at its start.
const LoginScreen = lateScreen(async () => (await import('../sign-in/login-screen.tsx')).LoginScreen)
const PermissionsScreen = lateScreen(
  async () => (await import('../permissions/permissions-screen.tsx')).PermissionsScreen,
)

const STAGES = {
  starting: StartupLoadingScreen,
  'sign-in': LoginScreen,
  onboarding: PermissionsScreen,
  frame: Frame,
}

export function MainApp() {
  const screen = useApp(gate)
  const Screen = STAGES[screen]
  // Runs once, and React calls the returned function on unmounting. Effects of children that mount
  // together with this component run earlier, so their listeners exist before followCore tells the
  // core that the page is ready.
  useEffect(followCore, [])
  useEffect(() => {
    if (screen === 'frame') return
    LoginScreen.fetchAhead()
    PermissionsScreen.fetchAhead()
  }, [screen])
  return (
    <Suspense>
      <Screen />
      <ActionToast />
    </Suspense>
  )
}

/**
 * The error boundary has the view as its key, so a change of view mounts a new one and an error in
 * one view doesn't cover the next.
 */
function Frame() {
  const view = useApp((app) => app.view)
  const isOffline = useApp((app) => !app.localService.reachable)
  const Screen = SCREENS[view]
  // Home has no `fetchAhead`, as it is loaded with the window, so the loop has to check for it.
  useEffect(() => {
    const idle = requestIdleCallback(() => {
      for (const late of Object.values(SCREENS)) if ('fetchAhead' in late) late.fetchAhead()
    })
    return () => cancelIdleCallback(idle)
  }, [])
  return (
    <div className="drag-region flex h-full bg-canvas">
      <Sidebar />
      <main className="flex min-w-0 flex-1 flex-col gap-2 py-2 pr-2">
        {isOffline && <OfflineBanner />}
        <div className="no-drag min-h-0 flex-1 overflow-hidden rounded-lg bg-surface shadow-card">
          <ErrorBoundary key={view} label={VIEWS.find((entry) => entry.view === view)!.label.en}>
            <Suspense>
              <Screen />
            </Suspense>
          </ErrorBoundary>
        </div>
      </main>
      <OpenDialog />
    </div>
  )
}

/**
 * The offer to connect AI applications is only asked for after the onboarding and while neither of
 * the other two dialogs is open.
 */
function OpenDialog() {
  const toolsOpen = useApp((app) => app.toolsOpen)
  const setupOpen = useApp((app) => app.setupOpen)
  const onboarded = useApp((app) => app.onboarded)
  const { agents, closeOffer } = useConnectOffer(onboarded && !toolsOpen && !setupOpen)
  return (
    <Suspense>
      {toolsOpen && <DIALOGS.tools />}
      {setupOpen && <DIALOGS.setup />}
      {agents && <DIALOGS.connectAgents agents={agents} onClose={closeOffer} />}
    </Suspense>
  )
}
