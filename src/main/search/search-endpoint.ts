// Answers the searches of other programs, such as coding agents and scripts. Checks whether a program may search, and what it
// may send.

import { timingSafeEqual } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { KnowledgeScope } from '../../shared/contract/meetings.ts'
import type { WikiSearchHit } from '../../shared/contract/wiki.ts'
import { parsedJson, record, trimmed } from '../../shared/untrusted.ts'
import { readBody } from '../foundation/network/loopback.ts'
import { listWikiNames } from '../knowledge/wikis.ts'
import { semanticAvailable } from './meaning/vector-index.ts'

const MAX_BODY = 16_384
const MAX_QUERY = 2000

export interface SearchEndpoint {
  token: string
  search: (query: string, scope?: KnowledgeScope) => Promise<WikiSearchHit[]>
}

type Reply = [status: number, body: object]

/** Answers one request. The reply contains neither the question nor the reason why a search has failed. */
export async function answerSearch(
  endpoint: SearchEndpoint,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  send(response, ...(await replyTo(endpoint, request).catch((): Reply => [500, { error: 'search failed' }])))
}

export function refuseHost(_: IncomingMessage, response: ServerResponse): void {
  send(response, 403, { error: 'host' })
}

function send(response: ServerResponse, status: number, body: object): void {
  const text = JSON.stringify(body)
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': Buffer.byteLength(text),
    'Cache-Control': 'no-store',
  })
  response.end(text)
}

async function replyTo({ token, search }: SearchEndpoint, request: IncomingMessage): Promise<Reply> {
  const { headers, method, url, socket } = request
  const hosts = [`127.0.0.1:${socket.localPort}`, `localhost:${socket.localPort}`]
  if (!hosts.includes(headers.host ?? '')) return [403, { error: 'host' }]
  // Only web pages send an origin, and they may not search.
  if (headers.origin !== undefined) return [403, { error: 'origin' }]
  if (!isSame(headers.authorization ?? '', `Bearer ${token}`)) return [401, { error: 'token' }]
  if (url !== '/v1/search') return [404, { error: 'not found' }]
  if (method !== 'POST') return [405, { error: 'method' }]
  if (!headers['content-type']?.startsWith('application/json')) return [415, { error: 'json only' }]

  const body = await readBody(request, MAX_BODY)
  if (body === null) return [413, { error: 'too large' }]
  const asked = parsedJson(body)
  if (asked === undefined) return [400, { error: 'bad json' }]
  const { query, wiki: named } = record(asked)
  const question = trimmed(query)
  if (!question) return [400, { error: 'query is required' }]
  if (question.length > MAX_QUERY) return [400, { error: 'query too long' }]
  const wiki = named ?? undefined
  if (wiki !== undefined && (typeof wiki !== 'string' || !(await isWikiName(wiki)))) {
    return [400, { error: 'bad wiki' }]
  }

  const hits = await search(question, wiki === undefined ? undefined : { wiki })
  // Coding agents search here, and nothing that may repeat the user's mail may reach them.
  const told = hits.filter(({ quotesMail }) => !quotesMail)
  return [200, { v: 1, semantic: semanticAvailable(), hits: told.map(shown) }]
}

function shown({ wiki, relPath, title, mtime, snippet, matchStart, matchLen }: WikiSearchHit) {
  return { wiki, relPath, title, mtime, snippet, matchStart, matchLen }
}

/** Takes the same time for every wrong token, so that nobody can find out the token by measuring the time. */
function isSame(given: string, wanted: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(wanted)]
  return one.length === other.length && timingSafeEqual(one, other)
}

const WIKI_NAME = /^[a-z0-9][a-z0-9_-]{0,63}$/

/** Whether a wiki exists, or could be created with this name. The name of an existing wiki may have any characters. */
async function isWikiName(name: string): Promise<boolean> {
  return WIKI_NAME.test(name) || (await listWikiNames()).includes(name)
}
