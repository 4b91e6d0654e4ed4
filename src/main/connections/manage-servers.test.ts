import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import type { McpServerInput } from '../../shared/contract/mcp.ts'
import { MCP_KEEP_SECRET as MASK } from '../../shared/contract/mcp.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { addServer, listServers, removeServer, setServerEnabled, updateServer } from './manage-servers.ts'
import { entryOf } from './server-list.ts'
import { secretsOf } from './server-secrets.ts'

useFreshHome()
useBareDesktop({
  keychain: {
    isAvailable: () => true,
    seal: (text) => Buffer.from([...text].reverse().join('')),
    unseal: (sealed) => [...Buffer.from(sealed).toString('utf8')].reverse().join(''),
  },
})

const url = 'https://mcp.example.com/mcp'
const file = () => dataPath('bot', 'mcp-servers.json')
const stored = (id: string) => entryOf(id)!.cfg

test.each<[McpServerInput, string]>([
  [{ name: '  ', url, command: 'x' }, 'Give the server a name.'],
  [{ name: 'A' }, 'Give either a server address or a command to run.'],
  [{ name: 'A', url, command: 'x' }, 'Give a server address or a command, not both.'],
  [{ name: 'A', url: 'example' }, 'That server address is not a web address.'],
  [{ name: 'A', url: 'localhost:3000/mcp' }, 'The server address must start with https://.'],
  ...['172.32.0.1', '100.63.0.1', '203.0.113.5', '[fe80::1]', 'example.com', '10.evil.com'].map(
    (host): [McpServerInput, string] => [{ name: 'A', url: `http://${host}/` }, 'Use an https:// address'],
  ),
  [{ name: 'A', url, headers: { 'X Key': '1' } }, '"X Key" is not a header name.'],
  [{ name: 'A', url, headers: { Key: 'a\nb' } }, 'The value of the Key header cannot contain a line break.'],
  [{ name: 'A', url, headers: { Key: 'abc\u200b' } }, 'The value of the Key header has a character that'],
  [{ name: 'A', command: 'x', env: { '1A': '' } }, '"1A" is not an environment name.'],
  [{ name: 'A', url, headers: { Key: MASK } }, 'Type the value for the header "Key".'],
  [{ name: 'A', command: 'x', args: ['--token', MASK] }, 'Type the value for the argument "--token".'],
  [{ name: 'A', command: 'x', args: ['--plain', MASK] }, 'in place of the dots in the command.'],
  [{ name: 'A', url: `${url}?team=${MASK}x` }, 'in place of the dots in the server address.'],
])('refuses %j', (input, message) => {
  expect(() => addServer(input)).toThrow(message)
  expect(existsSync(file())).toBe(false)
})

test('plain http is enough on this machine and in its network', () => {
  const hosts = ['192.168.1.20', '172.31.0.5', '100.127.0.1', '169.254.10.10', '[::1]', 'nas', 'nas.local']
  for (const host of hosts)
    expect(addServer({ name: 'A', url: `HTTP://${host}` }).url).toBe(`http://${host}/`)
})

test('ids come from the names, in any script, and stay the same', async () => {
  const ids = [' My Tools! ', 'Café Ünïcode', '会议室', '…', 'My tools', 'x'.repeat(100)].map(
    (name) => addServer({ name, url }).id,
  )
  expect(ids).toEqual([
    'my-tools',
    'café-ünïcode',
    '会议室',
    expect.stringMatching(/^server-\w+$/),
    expect.stringMatching(/^my-tools-\w{3}$/),
    'x'.repeat(40),
  ])
  expect(await updateServer('my-tools', { name: 'Other', url })).toMatchObject({
    id: 'my-tools',
    name: 'Other',
  })
})

test('pages get masks, and masks that come back stand for the saved secrets', async () => {
  const { id } = addServer({
    name: 'Wiki',
    url: 'https://ann:pa%20ss@example.com/mcp?team=north&api_key=key-123',
    headers: { Authorization: 'Bearer abc-123', 'X-Team': 'north' },
  })
  const shown = listServers()[0]!
  expect(shown).toMatchObject({
    url: `https://ann:${MASK}@example.com/mcp?team=north&api_key=${MASK}`,
    headerNames: ['Authorization', 'X-Team'],
    auth: 'token',
  })
  const edited = { name: 'Wiki 2', url: shown.url!.replace('/mcp', '/v2'), headers: { Authorization: MASK } }
  await updateServer(id, edited)
  expect(stored(id)).toEqual({
    id,
    name: 'Wiki 2',
    enabled: true,
    url: 'https://ann:pa%20ss@example.com/v2?team=north&api_key=key-123',
    headers: { Authorization: 'Bearer abc-123' },
  })
  expect(secretsOf(stored(id))).toEqual(
    expect.arrayContaining(['Bearer abc-123', 'pa%20ss', 'pa ss', 'key-123']),
  )
  const secretPath = 'https://hook.example.com/s/N2Y4ZGQ0MmEtYjE5My0xMg/mcp'
  const hook = addServer({ name: 'Hook', url: secretPath })
  expect(hook.url).toBe(`https://hook.example.com/s/${MASK}/mcp`)
  await updateServer(hook.id, { name: 'Hook', url: hook.url!.replace('/mcp', '/v2') })
  expect(stored(hook.id).url).toBe(secretPath.replace('/mcp', '/v2'))
  const twoKeys = 'https://hook.example.com/3f2b8c1e-1111-4a5b-9a8b/9a8b7c6d5e4f3a2b1c0d'
  const two = addServer({ name: 'Two', url: twoKeys })
  await updateServer(two.id, { name: 'Renamed', url: two.url })
  expect([two.url, stored(two.id).url]).toEqual([`https://hook.example.com/${MASK}/${MASK}`, twoKeys])
  // No secret follows the server to another place.
  const moved = { ...edited, url: 'https://example.org/mcp' }
  const again = 'The address now points somewhere else, so type the API token again.'
  await expect(updateServer(id, moved)).rejects.toThrow(again)
  const masked = { name: 'Wiki', url: shown.url!.replace('.com', '.org') }
  await expect(updateServer(id, masked)).rejects.toThrow('Type the value for the address part "password')
})

test('secrets in arguments are masked too', async () => {
  const args = [
    ...['--author', 'Ann', 'KEYWORDS=north'],
    ...['run', '-e', 'GITHUB_TOKEN=ghp_1', '--api-key', 'key-1', '--no-auth', '--verbose'],
    ...[
      '--header',
      'Authorization: Bearer b-1',
      'postgres://ann:pw-1@db/x',
      'postgres://bob:pw-2@db2/x',
      '~/notes',
      'https://github.com/ann/quarterly-planning-2024-drafts',
    ],
  ]
  const { id } = addServer({ name: 'Git', command: 'docker', args })
  const shown = listServers()[0]!.args!
  expect(shown).toEqual([
    ...args.slice(0, 3),
    ...['run', '-e', `GITHUB_TOKEN=${MASK}`, '--api-key', MASK, '--no-auth', '--verbose'],
    ...['--header', `Authorization: ${MASK}`, `postgres://ann:${MASK}@db/x`, `postgres://bob:${MASK}@db2/x`],
    ...args.slice(-2),
  ])
  expect(secretsOf(stored(id))).toEqual(['ghp_1', 'key-1', 'Bearer b-1', 'pw-1', 'pw-2'])
  await updateServer(id, { name: 'Git', command: 'docker', args: [...shown.slice(6), '--more'] })
  expect(stored(id).args).toEqual([...args.slice(6), '--more'])
})

test.each([
  ['an amount', ['--max-tokens', '4096', 'TOKEN_LIMIT=8000'], ['--max-tokens', '4096', 'TOKEN_LIMIT=8000']],
  ['a token of digits', ['--token', '1234'], ['--token', MASK]],
  [
    'keys in JSON',
    ['--config', '{ "team": "a\\u0062", "auth": {"apiKey":"k\\"1"}, "db": "postgres://a:pw@db" }'],
    ['--config', `{ "team": "a\\u0062", "auth": {"apiKey":"${MASK}"}, "db": "postgres://a:${MASK}@db" }`],
  ],
  [
    'JSON and addresses after a name',
    ['--config={"token":"t-1"}', 'DB=postgres://a:pw@db'],
    [`--config={"token":"${MASK}"}`, `DB=postgres://a:${MASK}@db`],
  ],
  [
    'how to reach a database',
    ['--dsn', 'host=db password=a==', 'Server=db;Password=b;Port=1'],
    ['--dsn', `host=db password=${MASK}`, `Server=db;Password=${MASK};Port=1`],
  ],
  [
    'passwords in quotes or with a short name',
    ["host=db password='a b'", 'Server=db;Pwd="my pass;word";Port=1', 'DB_PASS=c', '--bypass=d'],
    [`host=db password=${MASK}`, `Server=db;Pwd=${MASK};Port=1`, `DB_PASS=${MASK}`, '--bypass=d'],
  ],
  [
    'two secrets of the same name',
    ['--token', 'one', 'a', '--token', 'two'],
    ['--token', MASK, 'a', '--token', MASK],
  ],
])('a server keeps what its command contains when it is renamed: %s', async (_, args, shown) => {
  const { id } = addServer({ name: 'A', command: 'x', args })
  expect(listServers()[0]!.args).toEqual(shown)
  await updateServer(id, { name: 'B', command: 'x', args: shown })
  expect(stored(id)).toMatchObject({ name: 'B', args })
})

test('a server that can’t be read here is kept as it is, and can be entered again', async () => {
  const { id } = addServer({ name: 'Wiki', url, headers: { Key: 'abc-123' } })
  const { sealed } = JSON.parse(readFileSync(file(), 'utf8')).servers[0]
  const foreign = { id: 'other', name: 'Other', enabled: true, sealed: 'k1:AAAA' }
  writeFileSync(file(), JSON.stringify({ version: 2, servers: [foreign, { id: 'old', sealed }, 7] }))
  expect(listServers()).toMatchObject([
    { id: 'other', locked: true },
    { id: 'old', name: 'old', url },
  ])
  expect(listServers()[0]).not.toHaveProperty('url')
  await setServerEnabled('other', false)
  expect(JSON.parse(readFileSync(file(), 'utf8')).servers[0]).toEqual({ ...foreign, enabled: false })
  await expect(updateServer('other', { name: 'Other', url, headers: { Key: MASK } })).rejects.toThrow(
    'Type the',
  )
  expect(await updateServer('other', { name: 'Other', url })).toMatchObject({ url, enabled: false })
  expect(await removeServer('other')).toBe(true)
  expect(await removeServer(id)).toBe(false)
  await expect(updateServer(id, { name: 'Wiki', url })).rejects.toThrow(
    'That server is no longer in the list.',
  )
})

test('the servers of earlier versions move into the account’s folder, where nobody else can read them', () => {
  const earlier = dataPath('mcp-servers.json')
  mkdirSync(dirname(earlier), { recursive: true })
  const servers = [
    { id: 'wiki', name: 'Wiki', url, headers: { Key: 'abc-123' }, note: 'x' },
    { name: 'no id' },
  ]
  writeFileSync(earlier, JSON.stringify({ servers }))
  expect(listServers()).toMatchObject([{ id: 'wiki', enabled: true, headerNames: ['Key'] }])
  expect(existsSync(earlier)).toBe(false)
  expect(statSync(file()).mode & 0o777).toBe(0o600)
  expect(readFileSync(file(), 'utf8')).not.toContain('abc-123')
})
