import { json, type Routes } from '../serving.ts'
import { signedIn } from './account.ts'
import type { HostedMemory } from './state.ts'

const SCOPES: Record<string, string[]> = {
  github: ['repo', 'read:user'],
  slack: ['chat:write', 'channels:read'],
}

/** The requests to the vault of credentials. It only stores which services the user has connected, but no credentials. */
export function vaultRoutes({ state, save }: HostedMemory): Routes {
  return {
    'POST /functions/v1/credential-vault': signedIn((account, { fields }) => {
      const provider = String(fields.provider ?? '')
      const connected = { ...state.connections[account.userId] }

      function keep() {
        state.connections[account.userId] = connected
        save()
        return json({ success: true })
      }

      switch (fields.action) {
        case 'status': {
          const bindings = Object.entries(connected).map(([name, { scopes }]) => ({
            provider: name,
            has_token: true,
            status: 'active',
            scopes,
          }))
          return json({ bindings })
        }
        case 'disconnect':
          delete connected[provider]
          return keep()
        case 'store':
          if (!fields.access_token) return json({ error: 'The credential is empty.' }, 400)
          connected[provider] = { scopes: [] }
          return keep()
        case 'oauth_exchange':
          if (!fields.code) return json({ success: false, error: 'The code is missing.' }, 400)
          connected[provider] = { scopes: SCOPES[provider] ?? [] }
          return keep()
        default:
          return json({ error: `There is no action ${fields.action}.` }, 400)
      }
    }),
  }
}
