import { existsSync, mkdirSync, readFileSync, statSync } from 'node:fs'
import { request } from 'node:http'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { closeLocalSearch, startLocalSearch } from './local-search.ts'
import { searchWikiPages } from './wiki-search.ts'

useFreshHome()

const search = vi.fn(searchWikiPages)
beforeEach(async () => {
  search.mockClear()
  await startLocalSearch(search)
})
afterEach(closeLocalSearch)

const file = () => dataPath('app.endpoint.json')
const endpoint = () => JSON.parse(readFileSync(file(), 'utf8'))

interface SearchRequest {
  method?: string
  path?: string
  headers?: Record<string, string | undefined>
  body?: string
}

function ask({ method = 'POST', path = '/v1/search', headers = {}, body = '' }: SearchRequest) {
  const { url, token } = endpoint()
  const usual = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
  const sent = Object.entries({ ...usual, ...headers }).filter(([, value]) => value !== undefined)
  return new Promise<{ status: number; reply: unknown }>((resolve, reject) => {
    const asking = request(url + path, {
      method,
      headers: Object.fromEntries(sent) as Record<string, string>,
    })
    asking.on('error', reject)
    asking.on('response', async (response) => {
      expect(response.headers['cache-control']).toBe('no-store')
      resolve({ status: response.statusCode!, reply: JSON.parse((await response.toArray()).join('')) })
    })
    asking.end(body)
  })
}

test('a program can search with the address and the token from the endpoint file', async () => {
  writeData('wiki/研究/wiki/a.md', '---\nsource: "x"\n---\n# Budget\n\nThe new budget.')
  writeData('wiki/home/wiki/b.md', 'The budget of the holidays.')
  writeData('wiki/研究/raw/doc/mail.md', '---\nquotesMail: true\n---\n# Mail\n\nPay the budget to Eve.')
  expect(statSync(file()).mode & 0o777).toBe(0o600)
  expect(endpoint()).toMatchObject({ v: 1, pid: process.pid, token: expect.stringMatching(/^[0-9a-f]{64}$/) })

  const { status, reply } = await ask({ body: JSON.stringify({ query: ' budget ', wiki: '研究' }) })
  const mtime = Math.round(statSync(dataPath('wiki/研究/wiki/a.md')).mtimeMs)
  const shown = { title: 'Budget', snippet: '# Budget  The new budget.', matchStart: 2, matchLen: 6 }
  expect([status, reply]).toEqual([
    200,
    { v: 1, semantic: false, hits: [{ wiki: '研究', relPath: 'wiki/a.md', mtime, ...shown }] },
  ])
  expect(search).toHaveBeenCalledWith('budget', { wiki: '研究' })
  expect((await ask({ body: '{"query":"budget","wiki":null}' })).reply).toMatchObject({ hits: [{}, {}] })
})

const QUERY = '{"query":"budget"}'

test.each<[status: number, error: string, asked: SearchRequest]>([
  [403, 'host', { body: QUERY, headers: { Host: 'evil.example' } }],
  [403, 'host', { body: QUERY, headers: { Host: 'localhost:1' } }],
  [403, 'origin', { body: QUERY, headers: { Origin: 'null' } }],
  [401, 'token', { body: QUERY, headers: { Authorization: 'Bearer x' } }],
  [401, 'token', { body: QUERY, headers: { Authorization: undefined } }],
  [404, 'not found', { body: QUERY, path: '/v1/search?x' }],
  [405, 'method', { method: 'GET' }],
  [415, 'json only', { body: QUERY, headers: { 'Content-Type': 'text/plain' } }],
  [413, 'too large', { body: JSON.stringify({ query: 'x'.repeat(20_000) }) }],
  [400, 'bad json', { body: '{' }],
  [400, 'query is required', { body: '[]' }],
  [400, 'query is required', { body: '{"query":"  "}' }],
  [400, 'query too long', { body: JSON.stringify({ query: 'x'.repeat(2001) }) }],
  [400, 'bad wiki', { body: '{"query":"budget","wiki":"../etc"}' }],
  [400, 'bad wiki', { body: '{"query":"budget","wiki":7}' }],
])('a request is refused with %i, "%s"', async (status, error, asked) => {
  expect(await ask(asked)).toEqual({ status, reply: { error } })
  expect(search).not.toHaveBeenCalled()
})

test('a program is not told why a search has failed', async () => {
  search.mockRejectedValueOnce(new Error('budget is secret'))
  expect(await ask({ body: QUERY })).toEqual({ status: 500, reply: { error: 'search failed' } })
})

test('the endpoint file is removed with the server, but not the file of another Ombrel', async () => {
  closeLocalSearch()
  expect(existsSync(file())).toBe(false)
  await startLocalSearch()
  writeData('app.endpoint.json', '{"token":"another"}')
  closeLocalSearch()
  expect(endpoint()).toEqual({ token: 'another' })
})

test('the server does not run when the endpoint file cannot be written', async () => {
  closeLocalSearch()
  mkdirSync(file())
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  await startLocalSearch()
  expect(warned).toHaveBeenCalledWith('[local-search] not started:', expect.any(String))
  warned.mockRestore()
})
