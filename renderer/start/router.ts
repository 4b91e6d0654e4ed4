// Every window loads the same page; the fragment of the address says which window it is.

import type { ComponentType } from 'react'

export interface Route {
  /** How the window is named when its screen fails. */
  label: string
  /** A small window has room for one line about a failure. */
  compact?: boolean
  /** Fetches the code of the window's screen, and no other window's. */
  load(): Promise<ComponentType>
}

const MAIN_WINDOW: Route = {
  label: 'Ombrel',
  load: async () => (await import('../frame/main-window.tsx')).MainApp,
}

const ROUTES = new Map<string, Route>([
  [
    'live',
    {
      label: 'the live window',
      load: async () => (await import('../live/live-window.tsx')).LiveWindow,
    },
  ],
  [
    'popover',
    {
      label: 'the menu',
      compact: true,
      load: async () => (await import('../windows/popover.tsx')).PopoverWindow,
    },
  ],
  [
    'banner',
    {
      label: 'the notice',
      compact: true,
      load: async () => (await import('../windows/banner.tsx')).BannerWindow,
    },
  ],
  [
    'consent',
    {
      label: 'the notice',
      compact: true,
      load: async () => (await import('../windows/consent.tsx')).ConsentNoticeWindow,
    },
  ],
  [
    'dictation',
    {
      label: 'dictation',
      compact: true,
      load: async () => (await import('../windows/dictation.tsx')).DictationOverlay,
    },
  ],
  [
    'snap',
    {
      label: 'the snap',
      compact: true,
      load: async () => (await import('../windows/snap.tsx')).SnapActions,
    },
  ],
  [
    'palette',
    {
      label: 'the palette',
      compact: true,
      load: async () => (await import('../windows/palette.tsx')).PaletteView,
    },
  ],
])

export function routeOf(address: Location): Route {
  return ROUTES.get(address.hash.replace('#', '')) ?? MAIN_WINDOW
}
