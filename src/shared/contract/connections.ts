// Skills of the local service, outside services in the credential vault, and wired AI applications.

export interface SkillInfo {
  id: string
  name: string
  /** "needs_auth" means that no key or account is connected yet; every other status counts as usable. */
  status: string
}

export type WriteResult = { ok: true } | { ok: false; error: string }

/** An AI application on this machine that can use Ombrel's own server. */
export interface WiredApp {
  id: string
  name: string
  installed: boolean
  connected: boolean
  /** The one to take when several are connected. */
  recommended: boolean
}

export interface ConnectionRequests {
  'tools:connections': () => string[]
  'tools:expiredConnections': () => string[]
  'tools:connectionScopes': () => Record<string, string[]>
  'tools:connectProviders': () => Record<string, boolean> | null
  'tools:disconnect': (provider: string) => WriteResult
  'tools:saveCredential': (provider: string, credential: string) => WriteResult
  'tools:skills': () => SkillInfo[]
  'tools:disabledSkills': () => string[]
  'tools:setSkillEnabled': (id: string, enabled: boolean) => string[]
  'agents:list': () => WiredApp[]
}
