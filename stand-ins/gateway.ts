// The stand-in for all hosted services of Ombrel: the gateway with its language models, the web site and the vault of
// credentials. It can be started alone with: npx node stand-ins/gateway.ts

import { accountRoutes } from './gateway/account.ts'
import { callRoutes } from './gateway/call.ts'
import { colleagueRoutes } from './gateway/colleague.ts'
import { completionRoutes } from './gateway/completions.ts'
import { googleRoutes } from './gateway/google.ts'
import { googlePickerRoutes } from './gateway/google-picker.ts'
import { mailRoutes } from './gateway/mail-page.ts'
import { mailboxRoutes } from './gateway/mailbox.ts'
import { phoneRoutes } from './gateway/phone.ts'
import { sharingRoutes } from './gateway/sharing.ts'
import { signInRoutes } from './gateway/sign-in-page.ts'
import { siteRoutes } from './gateway/site.ts'
import { openMemory } from './gateway/state.ts'
import { teamRoutes } from './gateway/team.ts'
import { vaultRoutes } from './gateway/vault.ts'
import { createScript } from './scripting.ts'
import { type Server, serve } from './serving.ts'

/** The port stays the same if it is free, because the links in emails name it. */
export const GATEWAY_PORT = 8790

export interface GatewayOptions {
  port?: number
  /** Tests that know this secret can set the gateway's answers. */
  secret?: string
  /** The file that stores teams, connections, usage and the like for the next start. */
  memoryFile?: string
  /** Where the tool servers are that Help describes. */
  toolServersUrl?: string
}

export function startGateway({
  port,
  secret,
  memoryFile,
  toolServersUrl,
}: GatewayOptions = {}): Promise<Server> {
  const memory = openMemory(memoryFile)
  const routes = {
    ...accountRoutes(memory),
    ...teamRoutes(memory),
    ...vaultRoutes(memory),
    ...sharingRoutes(memory),
    ...mailRoutes(memory),
    ...mailboxRoutes(memory),
    ...colleagueRoutes(memory),
    ...phoneRoutes(memory),
    ...callRoutes,
    ...googleRoutes,
    ...googlePickerRoutes,
    ...completionRoutes,
    ...signInRoutes(memory),
    ...siteRoutes(toolServersUrl),
  }
  return serve(routes, createScript(secret), port)
}

/** The environment variables with which Ombrel uses this gateway as its hosted services. */
export function gatewayEnvironment(url: string): Record<string, string> {
  return {
    OMBREL_AI_GATEWAY_URL: url,
    OMBREL_SITE_URL: url,
    OMBREL_VAULT_URL: url,
    OMBREL_VAULT_KEY: 'public-key',
    OMBREL_GOOGLE_URL: `${url}/google`,
  }
}

if (import.meta.main) {
  const {
    OMBREL_STAND_IN_SECRET: secret,
    OMBREL_GATEWAY_MEMORY: memoryFile,
    OMBREL_GATEWAY_PORT,
  } = process.env
  const port = Number(OMBREL_GATEWAY_PORT ?? GATEWAY_PORT)
  const { url } = await startGateway({ port, secret, memoryFile })
  console.log(`Gateway, web site and vault: ${url}`)
}
