// What was used of the gateway, and pages of the web site.

/** The usage as the gateway reports it. */
export interface Usage {
  providers?: Record<string, { used?: number; limit?: number; unit?: string } | undefined>
}

export interface GatewayRequests {
  'gateway:usage': () => Usage | null
  'gateway:openWeb': (pathOrUrl: string) => void
  'gateway:connect': (appId: string) => void
}
