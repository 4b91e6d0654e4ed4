// The desk's web server. It serves the desk's page and the pages of the windows, and has the socket that connects them to the
// core.

import { readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import net, { type AddressInfo } from 'node:net'
import { extname, join, resolve, sep } from 'node:path'
import type { WebSocketServer } from 'ws'
import { errMsg } from '../../../shared/text.ts'
import { createFolder, keepDroppedFile, openFolder } from '../files.ts'
import { FolderRefusal } from '../folder-refusals.ts'
import { type DeskState, type FolderAnswer, type FolderView, MESSAGE_BYTES } from '../wire.ts'
import { type Admission, createAdmission } from './admission.ts'
import type { Browser } from './browser.ts'
import type { Place } from './desk-place.ts'
import { catcherPage, deskPage, interfacePage, MISSING_KEY_PAGE } from './markup.ts'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
}

export interface ServedDesk {
  pagesFolder: string
  deskFolder: string
  browser: Browser
  state(): DeskState
  /** Called when a browser has received the page of a window. */
  pageServed(): void
  /** The markup of a window that shows its own page instead of the interface. */
  catcherPage(window: number): string | undefined
}

export interface DeskServer {
  place: Place
  origin: string
  /** Ends the server. The page is told the reason: "quit", or "restart" with the key of the next start. */
  close(reason: string): void
}

export async function serveDesk(desk: ServedDesk, port: number, secret: string): Promise<DeskServer> {
  const server = createServer()
  await listen(server, port)
  const place = { port: (server.address() as AddressInfo).port, secret }
  const admission = createAdmission(place)

  server.on('request', (request, response) => {
    answer(desk, admission, request, response).catch((error) => {
      if (response.headersSent) response.destroy()
      else reply(response, 500, 'text/plain; charset=utf-8', errMsg(error))
    })
  })
  const closeSockets = serveSocket(desk, admission, server)

  return {
    place,
    origin: admission.origin,
    close(reason) {
      closeSockets(reason)
      server.close()
      server.closeAllConnections()
    },
  }
}

/** Only new versions of Node have this class, and its types are still missing. */
type Bound = { BoundSocket?: new (address: { host: string; port: number }) => object }

function listen(server: Server, port: number): Promise<void> {
  const host = '127.0.0.1'
  const { BoundSocket } = net as Bound
  return new Promise((listening, failed) => {
    server.once('error', failed)
    // Without a bound socket, Node first looks for the host's address, which takes 5 ms of each start.
    if (BoundSocket) server.listen(new BoundSocket({ host, port }), listening)
    else server.listen(port, host, listening)
  })
}

/** Returns a function that closes all connections. */
function serveSocket({ browser }: ServedDesk, admission: Admission, server: Server) {
  let sockets: WebSocketServer | null = null
  server.on('upgrade', async (request, socket, head) => {
    // Nothing else handles errors until the connection is open, and an error without a listener would end this process.
    socket.on('error', () => socket.destroy())
    if (!request.url!.startsWith('/socket?') || !admission.isAdmitted(request)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n', () => socket.destroy())
      return
    }
    const ws = await loadSockets()
    if (!ws) return socket.destroy()
    sockets ??= new ws.WebSocketServer({
      noServer: true,
      maxPayload: MESSAGE_BYTES,
      perMessageDeflate: false,
    })
    const { clients } = sockets
    sockets.handleUpgrade(request, socket, head, (connection) => {
      // Only one tab can show the desk. A second tab replaces the first.
      for (const other of clients) if (other !== connection) other.close(4001, 'taken over')
      const attached = browser.attach((text) => connection.send(text))
      connection.on('close', attached.leave)
      connection.on('error', () => connection.terminate())
      connection.on('message', (message, isBinary) => {
        try {
          if (isBinary || !attached.receive(String(message))) connection.close(1007, 'damaged message')
        } catch (error) {
          console.error('[desk]', error)
        }
      })
    })
  })
  return (reason: string) => {
    for (const connection of sockets?.clients ?? []) connection.close(1001, reason)
  }
}

/**
 * Loads the socket library only when it is needed, since it would double what the desk loads at its start. Returns null if a
 * newer build has replaced the file meanwhile.
 */
async function loadSockets() {
  try {
    return await import('ws')
  } catch (error) {
    console.error('[desk] no page can connect until Ombrel starts again:', error)
    return null
  }
}

async function answer(
  desk: ServedDesk,
  admission: Admission,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  response.setHeader('X-Content-Type-Options', 'nosniff')
  response.setHeader('Referrer-Policy', 'no-referrer')
  response.setHeader('Cross-Origin-Resource-Policy', 'same-origin')
  const target = URL.parse(request.url!, admission.origin)
  if (!target || !admission.isOurs(request)) return refuse(response)

  const { pathname, searchParams } = target
  const route = `${request.method} ${pathname}`
  // A page that has lost its connection asks here whether this is still the desk, and whether another tab shows it.
  if (route === 'GET /proof') {
    const proof = admission.prove(searchParams.get('for') ?? '')
    return reply(response, desk.browser.isAttached() ? 409 : 200, 'application/octet-stream', proof)
  }
  // The frames of the windows don't have the key. The pages in them contain no secrets.
  if (/^GET \/(?:page|catcher)\//.test(route)) return replyProgram(desk, pathname, response)
  if (!admission.isAdmitted(request)) return refuse(response)

  if (route === 'GET /') return replyDesk(desk, admission.origin, response)
  if (route === 'GET /files/folder') return replyFolder(response, openFolder(searchParams.get('path') ?? ''))
  if (route === 'POST /files/folder') {
    return replyFolder(response, createFolder(searchParams.get('in') ?? '', searchParams.get('name') ?? ''))
  }
  if (route === 'POST /files/dropped') {
    const path = await keepDroppedFile(searchParams.get('name') ?? '', request)
    return reply(response, 200, 'text/plain; charset=utf-8', path)
  }
  reply(response, 404, 'text/plain', '')
}

function refuse(response: ServerResponse): void {
  reply(response, 403, TYPES['.html']!, MISSING_KEY_PAGE)
}

function replyProgram(desk: ServedDesk, pathname: string, response: ServerResponse): void {
  const [, catcher] = /^\/catcher\/(\d+)$/.exec(pathname) ?? []
  const markup = catcher && desk.catcherPage(Number(catcher))
  const [, file = ''] = /^\/page\/(.+)$/.exec(pathname) ?? []
  const content = file && readInside(desk.pagesFolder, file)
  if (markup) replyPage(response, catcherPage(markup, script(desk, 'frame')))
  else if (!content) reply(response, 404, 'text/plain', '')
  else if (file === 'index.html') {
    replyPage(response, interfacePage(String(content), script(desk, 'frame')))
    response.on('finish', desk.pageServed)
  } else {
    // The names of these files change with their contents, so the browser can store them and load each only once for all windows.
    if (file.startsWith('assets/')) response.setHeader('Cache-Control', 'max-age=31536000, immutable')
    reply(response, 200, TYPES[extname(file)] ?? 'application/octet-stream', content)
  }
}

function replyPage(response: ServerResponse, { markup, policy }: { markup: string; policy: string }): void {
  response.setHeader('Content-Security-Policy', policy)
  reply(response, 200, TYPES['.html']!, markup)
}

function replyDesk(desk: ServedDesk, origin: string, response: ServerResponse): void {
  replyPage(response, deskPage(origin, desk.state(), script(desk, 'main')))
  // The page will connect next. Loading the library now saves time then.
  response.on('finish', loadSockets)
}

function script({ deskFolder }: ServedDesk, name: 'main' | 'frame'): string {
  return readFileSync(join(deskFolder, `${name}.js`), 'utf8')
}

async function replyFolder(response: ServerResponse, opening: Promise<FolderView>): Promise<void> {
  const answer: FolderAnswer = await opening.catch((error) => {
    if (error instanceof FolderRefusal) return { refusal: error.texts }
    throw error
  })
  reply(response, 200, TYPES['.json']!, JSON.stringify(answer))
}

function reply(response: ServerResponse, status: number, type: string, content: string | Buffer): void {
  if (!response.hasHeader('Cache-Control')) response.setHeader('Cache-Control', 'no-store')
  response.setHeader('Content-Type', type)
  response.statusCode = status
  response.end(content)
}

function readInside(folder: string, name: string): Buffer | null {
  try {
    const path = resolve(join(folder, decodeURIComponent(name)))
    return path.startsWith(resolve(folder) + sep) ? readFileSync(path) : null
  } catch {
    return null
  }
}
