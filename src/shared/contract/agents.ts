// AI applications on this machine that can use Ombrel's own tools.

export interface WiredApp {
  id: string
  name: string
  description: string
  /** The address of its download page. */
  download: string
  installed: boolean
  connected: boolean
  /** Its settings name Ombrel, but can't start Ombrel's tools. */
  stale: boolean
  disconnected: boolean
  /** Whether Ombrel may connect it by itself: nothing there rules it out, and the user has not disconnected it. */
  mayConnectUnasked: boolean
  /** Whether to suggest this application when several are connected. */
  recommended: boolean
}

/** Whether an application's settings could be changed. The hint says when the change takes effect. */
export type WiringResult = { ok: true; hint?: string } | { ok: false; error: string }

export interface AgentRequests {
  'agents:list': () => WiredApp[]
  'agents:connect': (name: string) => WiringResult
  'agents:disconnect': (name: string) => WiringResult
  /** Keeps Ombrel from connecting these applications by itself. */
  'agents:leaveOut': (ids: string[]) => void
}
