// Finds out how a tool is connected, and whether it is.

import type { GoogleStatus } from '../../src/shared/contract/google.ts'
import type { ToolEntry } from './catalogue.ts'

/** What the core knows about the connections. A part that it could not tell yet is null. */
export interface Connections {
  /** The providers whose credential the vault has. */
  providers: string[] | null
  /** The providers that no longer accept the stored credential. */
  expired: string[]
  /** Whether the browser can connect a provider. */
  connectable: Record<string, boolean> | null
  google: Pick<GoogleStatus, 'signedIn' | 'services' | 'refused' | 'expired'> | null
}

/** How the user connects a tool: with a key, with a sign-in in the browser, or with the sign-in for all of Google. */
export type Way = 'key' | 'browser' | 'google'

export function wayOf({ service, authType }: ToolEntry): Way {
  if (service) return 'google'
  return authType === 'oauth2' ? 'browser' : 'key'
}

/** Tools that need no connection come with the local service, apart from those that are a part of Ombrel. */
export function isInstalled({ id, isBuiltIn, vaultProvider }: ToolEntry, skills: string[] | null): boolean {
  return !isBuiltIn || !vaultProvider || !skills || skills.includes(id)
}

export type ToolState = 'built-in' | 'unknown' | 'connected' | 'expired' | 'coming-soon' | 'unconnected'

export function toolState(tool: ToolEntry, known: Connections): ToolState {
  const { vaultProvider: provider, isBuiltIn, service } = tool
  if (isBuiltIn) return 'built-in'
  if (!(service ? known.google : known.providers)) return 'unknown'
  if (isConnected(tool, known)) {
    const isExpired = service
      ? known.google!.expired || known.google!.refused.includes(service)
      : known.expired.includes(provider!)
    return isExpired ? 'expired' : 'connected'
  }
  const isToCome = wayOf(tool) === 'browser' && known.connectable?.[provider!] === false
  return isToCome ? 'coming-soon' : 'unconnected'
}

export function isConnected(
  { service, vaultProvider }: ToolEntry,
  { providers, google }: Connections,
): boolean {
  if (service) return google?.signedIn === true && google.services.includes(service)
  return vaultProvider !== undefined && providers?.includes(vaultProvider) === true
}
