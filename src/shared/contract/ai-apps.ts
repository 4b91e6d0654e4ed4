// AI applications on this machine that can use Ombrel's own tools.

export interface WiredApp {
  id: string
  name: string
  installed: boolean
  connected: boolean
  /** The one to take when several are connected. */
  recommended: boolean
}

/** What became of a change in an application's settings; the hint tells when the application takes it up. */
type WiringResult = { ok: true; hint?: string } | { ok: false; error: string }

export interface AiAppRequests {
  'agents:list': () => WiredApp[]
  'agents:connect': (name: string) => WiringResult
  'agents:disconnect': (name: string) => WiringResult
  /** "cli" is an application that has no window to open. */
  'assist:openAgent': (id: string) => 'opened' | 'cli' | 'none'
}
