/*
 * Lets a page manage the MCP servers: list, save, remove, enable and test them, and sign in or
 * out. Adding and updating go through `saved`, which turns a failure into an ordinary answer with
 * a reason in the interface language. Errors of the other requests are not caught here.
 */
import type { McpRequests, McpServerInfo } from '../../../shared/contract/mcp.ts'
import { text } from '../../../shared/untrusted.ts'
import {
  addServer,
  listServers,
  removeServer,
  setServerEnabled,
  updateServer,
} from '../../connections/manage-servers.ts'
import { testServer } from '../../connections/server-connections.ts'
import { cancelSignIn, signInServer, signOutServer } from '../../connections/server-sign-in.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { reasonForUser } from '../../foundation/system-errors.ts'
import type { HandlersOf } from './handlers.ts'

export const mcpHandlers: HandlersOf<McpRequests> = {
  'mcp:list': listServers,
  'mcp:add': (input) => saved(() => addServer(input)),
  'mcp:update': (id, input) => saved(() => updateServer(text(id), input)),
  'mcp:remove': (id) => removeServer(text(id)),
  'mcp:setEnabled': (id, enabled) => setServerEnabled(text(id), Boolean(enabled)),
  'mcp:test': (id) => testServer(text(id)),
  'mcp:signIn': (id) => signInServer(text(id)),
  'mcp:signOut': (id) => signOutServer(text(id)),
  'mcp:cancelSignIn': cancelSignIn,
}

/** The form shows why a server wasn't saved, so that is an answer like any other. */
async function saved(work: () => McpServerInfo | Promise<McpServerInfo>) {
  try {
    // The `await` has to stay inside the `try`: without it, a rejected promise would get past the
    // `catch`. As `work` is called here too, an error that it throws at once is also caught.
    return { ok: true as const, server: await work() }
  } catch (error) {
    return { ok: false as const, error: reasonForUser(error, resolveUiLanguage()) }
  }
}
