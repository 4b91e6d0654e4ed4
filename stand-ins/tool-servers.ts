// Tool servers to try, with a page that says how to add them. They speak the Model Context Protocol through its own library, which
// is only loaded when the first of them is used.

import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { escapeHtml } from '../src/shared/escape-html.ts'
import { page } from './gateway/pages.ts'
import { MACHINE_LANGUAGE } from './machine-language.ts'
import { listenHere, type Server } from './serving.ts'
import type { ToolServerApp } from './tool-servers/by-address.ts'

/** The port stays the same if it is free, because users store the addresses. */
export const TOOLS_PORT = 8792

/**
 * The path is absolute, taken from this file's own folder, so it works from any folder the command
 * is started in.
 */
export const OFFICE_COMMAND = join(import.meta.dirname, 'office-rooms')

export interface ToolServers extends Server {
  signIn(): Promise<ToolServerApp['signIn']>
}

/**
 * Starts listening without building the tool servers. The app is built on the first request for
 * anything but the start page, or on the first call of signIn(), whichever comes first.
 */
export async function startToolServers(port = 0): Promise<ToolServers> {
  let app: Promise<ToolServerApp> | undefined
  // Stays empty until the server listens, because the port is only known then. The app makes its
  // absolute addresses from it, and new URL() throws on an empty base, so loaded() must not run
  // earlier.
  let url = ''
  const loaded = () => {
    // The promise is kept, not the app, so requests that arrive while the import is running share
    // one app, and with it one set of sessions and tokens.
    app ??= import('./tool-servers/by-address.ts').then(({ toolServerApp }) => toolServerApp(url))
    return app
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Answered before loaded(), so opening the page doesn't load the protocol library.
    if (request.url === '/') {
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(howToAdd(url))
      return
    }
    const { handle } = await loaded()
    handle(request, response)
  }

  const server = createServer((request, response) => {
    // Catches what fails while loading the app or making the page. handle() returns nothing to
    // wait for, so later failures inside a route don't arrive here.
    answer(request, response).catch((error: Error) => response.writeHead(500).end(error.message))
  })
  const listening = await listenHere(server, port)
  url = listening.url
  // Gives the same sign-in object that the served app checks tokens with, so expiring tokens
  // through it affects clients that are already connected.
  return { ...listening, signIn: async () => (await loaded()).signIn }
}

const TEXTS = {
  en: {
    title: 'Tool servers to try',
    about:
      'They all know the meeting rooms of an office. In Ombrel, open Settings, then MCP servers, and add one of them. Then ask the assistant which rooms there are, or to book one.',
    byAddress: 'By address',
    byCommand: 'By command',
    key: 'With this line under “Keys the command needs”, it can also book rooms. Any value does.',
    signedIn: 'With a sign-in',
    older: 'With the older stream of events',
  },
  zh: {
    title: '可以试用的工具服务器',
    about:
      '它们都管着一家公司的会议室。在 Ombrel 里打开「设置 → MCP 服务器」，添加其中一个，再问助理有哪些会议室，或者让它订一间。',
    byAddress: '用网址',
    byCommand: '用命令',
    key: '把这一行填进「命令需要的密钥」，就也能订会议室。值可以随便填。',
    signedIn: '需要登录的',
    older: '用旧式事件流的',
  },
}

function howToAdd(url: string): string {
  const texts = TEXTS[MACHINE_LANGUAGE]
  const copied = (text: string) => `<blockquote><code>${escapeHtml(text)}</code></blockquote>`
  // A command path with a space is put in single quotes, so that it stays one word: /My
  // Apps/office-rooms is shown as '/My Apps/office-rooms'.
  return page(
    texts.title,
    `<h1>${texts.title}</h1><p>${texts.about}</p>
    <h2>${texts.byAddress}</h2>${copied(`${url}/mcp`)}
    <h2>${texts.byCommand}</h2>${copied(OFFICE_COMMAND.includes(' ') ? `'${OFFICE_COMMAND}'` : OFFICE_COMMAND)}
    <p>${texts.key}</p>${copied('OFFICE_KEY=harbour-1234')}
    <h2>${texts.signedIn}</h2>${copied(`${url}/signed-in/mcp`)}
    <h2>${texts.older}</h2>${copied(`${url}/older/sse`)}`,
    { width: 620 },
  )
}

// True only when this file is run directly; importing it starts nothing.
if (import.meta.main) {
  const { url } = await startToolServers(TOOLS_PORT)
  console.log(`Tool servers: ${url}`)
}
