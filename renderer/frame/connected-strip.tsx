import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { GoogleStatus } from '../../src/shared/contract/google.ts'
import { hasLanded } from '../../src/shared/contract/to-come.ts'
import { AppIcon } from '../app/app-icon.tsx'
import { hasDialog } from '../app/built-screens.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { TOOLS } from '../tools/catalogue.ts'
import { connectedApps } from './connected-apps.ts'

const MAX_STRIP_LOGOS = 6

/** The outside applications that the user has connected; everything here opens the Tools & Agents dialog. */
export function ConnectedStrip() {
  const apps = useConnectedApps()
  const setToolsOpen = useApp((app) => app.setToolsOpen)
  const open = () => setToolsOpen(true)
  const canOpen = hasDialog('tools')
  const hidden = apps.length - MAX_STRIP_LOGOS
  const small = 'grid h-6 min-w-6 place-items-center rounded-sm text-xs text-muted enabled:hover:text-ink'

  return (
    <fieldset disabled={!canOpen} className="mt-6 min-h-13 px-2.5 max-sm:hidden">
      <button type="button" onClick={open} className="mb-1.5 text-xs text-faint enabled:hover:text-ink">
        Connected
      </button>
      <div className="flex flex-wrap gap-1">
        {apps.slice(0, MAX_STRIP_LOGOS).map(({ key, name, logo, names }) => (
          <button key={key} type="button" title={names.join(' · ')} onClick={open}>
            <AppIcon name={name} logo={logo} />
          </button>
        ))}
        {hidden > 0 && (
          <button type="button" title="See all connections" onClick={open} className={small}>
            +{hidden}
          </button>
        )}
        {canOpen && apps.length > 0 && (
          <button
            type="button"
            title="Browse tools"
            onClick={open}
            className={`${small} border border-dashed border-ink/25`}
          >
            <Plus size={13} aria-hidden />
          </button>
        )}
      </div>
    </fieldset>
  )
}

function useConnectedApps() {
  const [providers, setProviders] = useState<string[] | null>(null)
  const [google, setGoogle] = useState<GoogleStatus | null>(null)

  useEffect(() => {
    const load = () => {
      ombrel.tools.connections().then(setProviders, () => setProviders([]))
      if (hasLanded('google:status')) ombrel.google.status().then(setGoogle, () => {})
    }
    load()
    return ombrel.account.onConnectionsChanged(load)
  }, [])

  return providers ? connectedApps(TOOLS, providers, google) : []
}
