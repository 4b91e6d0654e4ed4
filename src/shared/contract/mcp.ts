// Tool servers that the user has added, which speak the Model Context Protocol.

type Transport = 'stdio' | 'http' | 'sse'

/** Pages show this in place of a stored secret. If a page sends it back unchanged, the stored secret stays. */
export const MCP_KEEP_SECRET = '••••••••'

/** A tool server as pages see it. They get the names of its secrets, but never the values. */
export interface McpServerInfo {
  id: string
  name: string
  enabled: boolean
  url?: string
  command?: string
  args?: string[]
  headerNames: string[]
  envNames: string[]
  auth: 'none' | 'token' | 'signed-in' | 'needs-sign-in'
  /** The server's details are encrypted and can't be read on this Mac. */
  locked?: true
  connected: boolean
  toolCount?: number
  transportKind?: Transport
  lastError?: string
}

/** What the user has filled in for a server, which has either an address or a command. */
export interface McpServerInput {
  name?: string
  url?: string
  headers?: Record<string, string>
  command?: string
  args?: string[]
  env?: Record<string, string>
}

type SavedServer = { ok: true; server: McpServerInfo } | { ok: false; error: string }

export type McpTestResult =
  | { ok: true; tools: { name: string; description: string }[]; transportKind: Transport }
  | { ok: false; error: string; needsSignIn?: true }

export interface McpRequests {
  'mcp:list': () => McpServerInfo[]
  'mcp:add': (input: McpServerInput) => SavedServer
  'mcp:update': (id: string, input: McpServerInput) => SavedServer
  /** Returns whether there was such a server. */
  'mcp:remove': (id: string) => boolean
  'mcp:setEnabled': (id: string, enabled: boolean) => void
  'mcp:test': (id: string) => McpTestResult
  /** Returns once the user has signed in with the browser, or has given up. */
  'mcp:signIn': (id: string) => McpTestResult
  'mcp:signOut': (id: string) => void
  'mcp:cancelSignIn': () => void
}
