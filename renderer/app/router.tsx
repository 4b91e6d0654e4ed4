// Every window loads the same page; the fragment of the address says which window it is.

import { type ComponentType, lazy, Suspense, useState } from 'react'
import { ErrorBoundary } from './error-boundary.tsx'

interface Route {
  /** How the window is named when its screen fails. */
  label: string
  /** A small window has room for one line about a failure. */
  compact?: boolean
  Screen: ComponentType
}

// A window whose screen isn't written yet stays empty. Give it its screen the way the main window has its own, so
// that no window loads the code of another.
const ToCome = () => null

const MAIN_WINDOW: Route = {
  label: 'Ombrel',
  Screen: lazy(async () => ({ default: (await import('./main-window.tsx')).MainApp })),
}

const LiveWindow = lazy(async () => ({ default: (await import('../live/live-window.tsx')).LiveWindow }))
const PopoverWindow = lazy(async () => ({ default: (await import('../windows/popover.tsx')).PopoverWindow }))
const BannerWindow = lazy(async () => ({ default: (await import('../windows/banner.tsx')).BannerWindow }))
const ConsentNoticeWindow = lazy(async () => ({
  default: (await import('../windows/consent.tsx')).ConsentNoticeWindow,
}))

const ROUTES = new Map<string, Route>([
  ['live', { label: 'the live window', Screen: LiveWindow }],
  ['popover', { label: 'the menu', compact: true, Screen: PopoverWindow }],
  ['banner', { label: 'the notice', compact: true, Screen: BannerWindow }],
  ['consent', { label: 'the notice', compact: true, Screen: ConsentNoticeWindow }],
  ['dictation', { label: 'dictation', compact: true, Screen: ToCome }],
  ['snap', { label: 'the snap', compact: true, Screen: ToCome }],
  ['palette', { label: 'the palette', compact: true, Screen: ToCome }],
])

export function App() {
  // Read once: a window keeps its screen for the life of the page, whatever a link does to the fragment.
  const [route] = useState(() => ROUTES.get(window.location.hash.replace('#', '')) ?? MAIN_WINDOW)
  return (
    <ErrorBoundary label={route.label} compact={route.compact}>
      <Suspense>
        <route.Screen />
      </Suspense>
    </ErrorBoundary>
  )
}
