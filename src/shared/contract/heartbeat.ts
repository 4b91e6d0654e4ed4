// When the heartbeat does the work that comes up by itself.

export interface HeartbeatSettings {
  enabled: boolean
  intervalMin: number
  quietStart: number
  quietEnd: number
  /** Whether Ombrel brings up what is still open. In "shadow" it only works out when it would. */
  followUps: 'off' | 'shadow' | 'live'
  /** Whether it also looks for that in the user's mail. */
  followUpsMail: boolean
}

export interface HeartbeatRequests {
  'heartbeat:get': () => HeartbeatSettings
  'heartbeat:set': (patch: Record<string, unknown>) => HeartbeatSettings
}
