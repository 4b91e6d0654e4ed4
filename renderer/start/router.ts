// Every window loads the same page. The part of its address after the "#" says which window it is, and so which screen it shows.

import type { ComponentType } from 'react'

export interface Route {
  /** What the user reads as the window's name when its screen can't be drawn. */
  label: string
  /** The window is small and has room for only one line about an error. */
  compact?: boolean
  /** Loads the code of this window's screen only. */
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
