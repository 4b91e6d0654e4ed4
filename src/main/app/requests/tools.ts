/*
 * Answers a page's requests about connections to providers and about skills. Connections live in
 * the vault, while the skills are cached separately. A change to a connection therefore drops that
 * cache and tells the pages.
 */
import type { ToolRequests } from '../../../shared/contract/tools.ts'
import { flag, text } from '../../../shared/untrusted.ts'
import { fetchConnectProviders } from '../../account/connect-flow.ts'
import {
  disconnectProvider,
  getConnectionScopes,
  getConnections,
  getExpiredConnections,
  saveCredential,
} from '../../account/vault.ts'
import { readSetting } from '../../foundation/settings.ts'
import { invalidateSkillCache, listInstalledSkills, setSkillEnabled } from '../../service/skills.ts'
import { broadcastConnectionsChanged } from '../connections-changed.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * `satisfies` checks the handlers but keeps the exact type of each, so a test can call
 * `toolHandlers['tools:disconnect']` directly.
 */
export const toolHandlers = {
  'tools:connections': getConnections,
  'tools:expiredConnections': getExpiredConnections,
  'tools:connectionScopes': getConnectionScopes,
  'tools:connectProviders': fetchConnectProviders,
  'tools:disconnect': async (provider) => {
    const result = await disconnectProvider(text(provider))
    if (result.ok) {
      // Whether a skill is ready depends on the connections in the vault.
      invalidateSkillCache()
      // Sent after the cache is dropped, so that whoever reacts to the message by asking for
      // skills isn't given the old list. A failed disconnect skips both steps.
      broadcastConnectionsChanged()
    }
    return result
  },
  'tools:saveCredential': async (provider, credential) => {
    const result = await saveCredential(text(provider), text(credential))
    // After an error too, because the vault may have stored the credential and only its answer was lost.
    invalidateSkillCache()
    broadcastConnectionsChanged()
    return result
  },
  'tools:skills': () => listInstalledSkills(true),
  'tools:disabledSkills': () => readSetting('disabledSkills'),
  'tools:setSkillEnabled': (id, enabled) => setSkillEnabled(text(id), flag(enabled)),
} satisfies HandlersOf<ToolRequests>
