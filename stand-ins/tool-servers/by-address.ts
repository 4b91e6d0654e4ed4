// The tool servers with an address: one that lets everybody in, one with a sign-in, and one that speaks the older form of
// the protocol.

import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { requireBearerAuth } from '@modelcontextprotocol/sdk/server/auth/middleware/bearerAuth.js'
import {
  getOAuthProtectedResourceMetadataUrl,
  mcpAuthRouter,
} from '@modelcontextprotocol/sdk/server/auth/router.js'
import { createMcpExpressApp } from '@modelcontextprotocol/sdk/server/express.js'
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { officeRooms } from './office-rooms.ts'
import { type SignIn, signInPages } from './sign-in.ts'

/**
 * What Express adds to Node's request: the parsed body and the query.
 */
type Asked = IncomingMessage & { body?: unknown; query: Record<string, string> }

export interface ToolServerApp {
  handle(request: IncomingMessage, response: ServerResponse): void
  signIn: SignIn
}

/**
 * Builds one Express app with three entrances. The open one and the one with a sign-in share
 * answer() and its sessions; the older form keeps its own streams, since its transport works
 * differently.
 */
export function toolServerApp(url: string): ToolServerApp {
  const app = createMcpExpressApp()
  const signIn = signInPages()
  const sessions = new Map<string, StreamableHTTPServerTransport>()
  const streams = new Map<string, SSEServerTransport>()

  async function answer(request: Asked, response: ServerResponse): Promise<void> {
    const id = String(request.headers['mcp-session-id'] ?? '')
    // An id that isn't in the map, such as one from before a restart, is refused instead of
    // quietly getting a new session, so the client learns that it has to start again.
    if (id && !sessions.has(id)) return void response.writeHead(404).end('This session is unknown.')
    // Without the header, the id is '', which is never a key here, so a new session is made. It
    // enters the map only once its transport has handled an initialize request.
    const session = sessions.get(id) ?? (await newSession())
    // The body is handed over because the JSON parser of the app has already read the request to
    // its end.
    await session.handleRequest(request, response, request.body)
  }

  async function newSession(): Promise<StreamableHTTPServerTransport> {
    const session = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      // The callback may name session although the constant is still being assigned: it runs
      // later, during handleRequest(), when the id has been generated.
      onsessioninitialized: (id) => void sessions.set(id, session),
      onsessionclosed: (id) => void sessions.delete(id),
    })
    // Each session gets its own protocol server, since one server holds one connection. The
    // bookings are still common to all.
    await officeRooms().connect(session)
    return session
  }

  app.all('/mcp', answer)

  const signedIn = new URL('/signed-in/mcp', url)
  const resourceMetadataUrl = getOAuthProtectedResourceMetadataUrl(signedIn)
  // Mounted at the root, because clients look for the sign-in's metadata and its endpoints there,
  // not below /signed-in.
  app.use(
    mcpAuthRouter({
      provider: signIn,
      issuerUrl: new URL(url),
      resourceServerUrl: signedIn,
      tokenOptions: { rateLimit: false },
      clientRegistrationOptions: { rateLimit: false },
      authorizationOptions: { rateLimit: false },
    }),
  )
  // The token is checked before answer() runs. A refusal carries the metadata address, from which
  // a client finds out where to sign in.
  app.all(signedIn.pathname, requireBearerAuth({ verifier: signIn, resourceMetadataUrl }), answer)

  app.get('/older/sse', async (_: Asked, response: ServerResponse) => {
    const stream = new SSEServerTransport('/older/messages', response as never)
    // Must come before connect(), which tells the client where to post, with the sessionId in the
    // query. A message could otherwise arrive before its stream can be found.
    streams.set(stream.sessionId, stream)
    response.on('close', () => streams.delete(stream.sessionId))
    await officeRooms().connect(stream)
  })
  app.post('/older/messages', async (request: Asked, response: ServerResponse) => {
    const stream = streams.get(request.query.sessionId ?? '')
    if (!stream) return void response.writeHead(404).end()
    await stream.handlePostMessage(request as never, response as never, request.body)
  })
  return { handle: app, signIn }
}
