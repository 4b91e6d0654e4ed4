// Skills of the local service, and outside services in the credential vault.

export interface SkillInfo {
  id: string
  name: string
  /** "needs_auth" means that no key or account is connected yet; every other status counts as usable. */
  status: string
}

export type WriteResult = { ok: true } | { ok: false; error: string }

export interface ToolRequests {
  /** This and the next one return null when the vault can't be asked. */
  'tools:connections': () => string[] | null
  'tools:expiredConnections': () => string[] | null
  'tools:connectionScopes': () => Record<string, string[]>
  'tools:connectProviders': () => Record<string, boolean> | null
  'tools:disconnect': (provider: string) => WriteResult
  'tools:saveCredential': (provider: string, credential: string) => WriteResult
  'tools:skills': () => SkillInfo[]
  'tools:disabledSkills': () => string[]
  'tools:setSkillEnabled': (id: string, enabled: boolean) => string[]
}
