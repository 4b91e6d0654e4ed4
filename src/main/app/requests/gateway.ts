/*
 * Passes a page's requests about the gateway on: its usage, a page of the site to open, and the
 * connect flow for an app. What the page sends is read as text first.
 */
import type { GatewayRequests } from '../../../shared/contract/gateway.ts'
import { text } from '../../../shared/untrusted.ts'
import { openConnect } from '../../account/connect-flow.ts'
import { openSitePage } from '../../foundation/network/links.ts'
import { getUsage } from '../../gateway/gateway.ts'
import type { HandlersOf } from './handlers.ts'

export const gatewayHandlers: HandlersOf<GatewayRequests> = {
  'gateway:usage': getUsage,
  'gateway:openWeb': (pathOrUrl) => openSitePage(text(pathOrUrl)),
  'gateway:connect': (appId) => openConnect(text(appId)),
}
