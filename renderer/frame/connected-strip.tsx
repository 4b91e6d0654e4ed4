/*
 * Shows the logos of the connected services in the sidebar, and opens the dialog for tools from
 * any of its buttons. The tools, the credentials and the state of Google are each read through
 * useConnectionState, and the calendar comes from its own store. connectedApps turns these four
 * into tiles. Until the tools and the credentials are known there are no tiles at all, which is
 * kept apart from an empty list: only the empty list shows the invitation to connect something.
 */
import { Plus } from 'lucide-react'
import { useEffect } from 'react'
import { useConnectionState } from '../app/connection-state.ts'
import { useApp } from '../app/store.ts'
import { readSource, useCalendar } from '../meetings/coming-up/linked-calendar.ts'
import { ombrel } from '../ombrel.ts'
import { AppIcon } from '../ui/app-icon.tsx'
import { useLanguage } from '../ui/language.ts'
import { connectedApps } from './connected-apps.ts'

const TEXTS = {
  en: {
    title: 'Connected',
    none: 'Connect your apps →',
    all: 'See all connections',
    browse: 'Browse tools',
  },
  zh: { title: '已连接', none: '连接你的应用 →', all: '查看全部连接', browse: '浏览工具' },
}

const MAX_STRIP_LOGOS = 6

/** The part of the sidebar that shows which services the user has connected. A click anywhere opens the dialog "Tools & agents". */
export function ConnectedStrip() {
  const texts = TEXTS[useLanguage()]
  const apps = useConnectedApps()
  const setToolsOpen = useApp((app) => app.setToolsOpen)
  const open = () => setToolsOpen(true)
  const small = 'grid h-6 min-w-6 place-items-center rounded-sm text-xs text-muted hover:text-ink'
  // With 8 tiles this is 2, shown as "+2". With 6 or fewer, or while the tiles are still unknown
  // (0 - 6 = -6), it isn't positive and the button stays away.
  const hidden = (apps?.length ?? 0) - MAX_STRIP_LOGOS
  // A boolean, so the effect below depends on whether there is such a logo and not on the list,
  // which is a new array after each render.
  const hasSitePicture = apps?.some(({ logo }) => logo?.startsWith('https:'))
  useEffect(() => {
    if (hasSitePicture) void import('../tools/catalogue.ts').then((catalogue) => catalogue.loadSitePictures())
  }, [hasSitePicture])

  return (
    <div className="mt-6 min-h-13 px-2.5 max-sm:hidden">
      <button type="button" onClick={open} className="mb-1.5 text-xs text-faint hover:text-ink">
        {texts.title}
      </button>
      <div className="flex flex-wrap gap-1">
        {apps?.slice(0, MAX_STRIP_LOGOS).map(({ key, name, logo, names }) => (
          <button key={key} type="button" title={names.join(' · ')} onClick={open}>
            <AppIcon name={name} logo={logo} />
          </button>
        ))}
        {hidden > 0 && (
          <button type="button" title={texts.all} onClick={open} className={small}>
            +{hidden}
          </button>
        )}
        {apps?.length === 0 && (
          <button type="button" onClick={open} className={small}>
            {texts.none}
          </button>
        )}
        {apps && apps.length > 0 && (
          <button
            type="button"
            title={texts.browse}
            onClick={open}
            className={`${small} border border-dashed border-ink/25`}
          >
            <Plus size={13} aria-hidden />
          </button>
        )}
      </div>
    </div>
  )
}

/** Returns null until the core has told the connections. */
function useConnectedApps() {
  const tools = useConnectionState(readTools)
  // Undefined means that the answer is still awaited, so no tiles are shown. Null counts as an
  // answer without credentials, and the tiles of macOS still appear.
  const providers = useConnectionState(readProviders)
  const google = useConnectionState(readGoogle)
  const calendar = useCalendar((known) => known.source)
  // `void` drops the promise, as React would take a returned value for the cleanup function.
  useEffect(() => void readSource(), [])
  if (!tools || providers === undefined) return null
  return connectedApps(tools, { providers: providers ?? [], google: google ?? null, calendar })
}

/** The catalogue is long, and not needed before the core has told the connections. */
const readTools = async () => (await import('../tools/catalogue.ts')).TOOLS
const readProviders = () => ombrel.tools.connections()
const readGoogle = () => ombrel.google.status()
