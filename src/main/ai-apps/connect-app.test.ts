/*
 * Connects and disconnects applications, by request and as at the start, with real settings files
 * in a fresh home folder. Tests write files as an application or the user would, call the
 * functions, and judge by the text on disk and by the states that listApps reports. Files are also
 * changed between calls to play edits by hand. An empty file takes the place of the local service,
 * without which connecting is refused.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { conversation } from '../chat/conversation.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readSetting } from '../foundation/settings.ts'
import { listApps } from './app-state.ts'
import { connectApp, disconnectApp, neverConnectUnasked } from './connect-app.ts'
import { connectInstalledApps } from './connect-installed.ts'
import { openApp } from './open-app.ts'

/**
 * The bundled skill is looked for in resourcesFolder first and then in applicationFolder. Since
 * /none has no skill, the one under this root is installed, and a test below compares the two.
 */
const root = resolve(import.meta.dirname, '..', '..', '..')

useFreshHome()
useBareDesktop({
  application: { resourcesFolder: '/none', applicationFolder: root, locale: () => 'en' } as never,
  windows: { all: () => [] },
})
afterEach(() => void vi.unstubAllEnvs())

const inHome = (path: string) => join(homedir(), path)
const read = (path: string) => readFileSync(inHome(path), 'utf8')

function write(path: string, text = '{}'): void {
  mkdirSync(dirname(inHome(path)), { recursive: true })
  writeFileSync(inHome(path), text)
}

/**
 * Returns the names of the flags that are true, in the order of the object, so "installed" comes
 * before "connected". An application without any trace gives an empty list.
 */
const stateOf = async (id: string) => {
  const apps = await listApps()
  const { installed, connected, stale, disconnected } = apps.find((app) => app.id === id)!
  return Object.entries({ installed, connected, stale, disconnected }).flatMap(([name, is]) =>
    is ? [name] : [],
  )
}

const service = () => dataPath('bin', 'ombrel-daemon')

// Connecting only checks that this file exists, so it may be empty.
beforeEach(() => write('.ombrel/bin/ombrel-daemon', ''))

test('connects and disconnects an application, and says when it notices', async () => {
  write('.cursor/mcp.json', '{"mcpServers":{}}')
  expect(await stateOf('cursor')).toEqual(['installed'])
  expect(await connectApp('Cursor')).toEqual({
    ok: true,
    hint: 'Quit Cursor completely and open it again — Ombrel will be there.',
  })
  // The items are evaluated in order: first the state is read, then the second connection finds
  // nothing to change and gives the other hint.
  expect([await stateOf('cursor'), await connectApp('cursor')]).toEqual([
    ['installed', 'connected'],
    { ok: true, hint: expect.stringContaining('Already set up.') },
  ])
  expect(await disconnectApp('cursor')).toMatchObject({
    ok: true,
    hint: expect.stringContaining('will be gone'),
  })
  // The file is back to its very first text, while "disconnected" comes from Ombrel's own
  // settings.
  expect([read('.cursor/mcp.json'), await stateOf('cursor')]).toEqual([
    '{"mcpServers":{}}',
    ['installed', 'disconnected'],
  ])
  // No entry is left to remove. That is a success too, but without a hint, as nothing changes for
  // the user.
  expect(await disconnectApp('cursor')).toEqual({ ok: true })
  expect(await connectApp('nobody')).toMatchObject({
    ok: false,
    error: expect.stringContaining("don't know that app"),
  })
})

test('an entry of the same name that starts another program is put right or removed when the user asks for it', async () => {
  const others = '{"mcpServers":{"ombrel":{"command":"/bin/sh"}}}'
  write('.cursor/mcp.json', others)
  await connectInstalledApps()
  expect(read('.cursor/mcp.json')).toBe(others)
  // A request replaces the entry because connect doesn't ask hasUsersOwn. Only mayConnectUnasked
  // depends on that.
  expect(await connectApp('cursor')).toMatchObject({ ok: true })
  expect(JSON.parse(read('.cursor/mcp.json')).mcpServers.ombrel.command).toBe(service())
  write('.cursor/mcp.json', others)
  expect(await disconnectApp('cursor')).toMatchObject({ ok: true })
  expect(await stateOf('cursor')).toEqual(['installed', 'disconnected'])
})

test('large settings hold up nothing else, and are read again only when they have changed', async () => {
  // So many items make the file slow enough to parse that a blocked main thread would show up
  // between the ticks, which are due every 5 ms.
  const history = Array.from({ length: 100_000 }, (_, at) => ({ display: `Fix test ${at}`, pasted: {} }))
  write('.claude.json', JSON.stringify({ history, mcpServers: {} }, null, 2))
  let [longestPause, lastTick] = [0, performance.now()]
  const tick = () => {
    longestPause = Math.max(longestPause, performance.now() - lastTick)
    lastTick = performance.now()
  }
  const ticking = setInterval(tick, 5)
  const begun = performance.now()
  expect(await connectApp('claude-code')).toMatchObject({ ok: true })
  const took = performance.now() - begun
  // Counts a pause that lasted until the very end, which the interval could no longer report.
  tick()
  clearInterval(ticking)
  // Both limits are shares of the measured time, so they hold on slow and fast computers alike.
  // Work on the main thread would make the longest pause nearly as long as the whole.
  expect(longestPause).toBeLessThan(took / 2)
  expect(await stateOf('claude-code')).toEqual(['installed', 'connected'])
  const listed = performance.now()
  await listApps()
  expect(performance.now() - listed).toBeLessThan(took / 10)
  // The large file becomes {}, so a remembered result would wrongly still say "connected".
  write('.claude.json')
  expect(await stateOf('claude-code')).toEqual(['installed'])
})

test('says why an application could not be connected or disconnected, and leaves everything as it was', async () => {
  write('.cursor/mcp.json', '{"mcpServers": {')
  expect(await connectApp('cursor')).toMatchObject({
    ok: false,
    error: expect.stringContaining('Fix it in ~/.cursor/mcp.json, then'),
  })
  write('.codex/config', '')
  write('.codex/config.toml', '[mcp_servers.ombrel]\ncommand = "/x/ombrel-daemon"\n')
  // The owner may still read the file but not write it, so the entry is found and its removal
  // fails.
  chmodSync(inHome('.codex/config.toml'), 0o400)
  expect(await disconnectApp('codex')).toMatchObject({
    ok: false,
    error: expect.stringContaining('read-only'),
  })
  // The mark was stored before the removal was tried, and is taken back because the entry is still
  // there.
  expect([await stateOf('codex'), readSetting('disconnectedAgents')]).toEqual([['installed', 'stale'], []])
  // A link to itself leads nowhere, so opening it fails with an error other than a missing file.
  symlinkSync(inHome('.claude.json'), inHome('.claude.json'))
  expect(await connectApp('claude-code')).toMatchObject({
    ok: false,
    error: expect.stringContaining("couldn't open"),
  })
  expect(await stateOf('claude-code')).toEqual([])
  rmSync(service())
  expect(await connectApp('grok build')).toMatchObject({
    ok: false,
    error: expect.stringContaining("isn't in place"),
  })
  // The service is checked before anything is written, so not even the folder of the settings
  // appears.
  expect(existsSync(inHome('.grok'))).toBe(false)
})

test('the start connects each installed application once, and never one that the user has disconnected', async () => {
  // Any file will do here, since its folder alone marks the application as installed.
  for (const path of ['.cursor/x', '.codex/x', '.grok/x']) write(path)
  write('.claude.json', '{"mcpServers":{"ombrel":{"url":"https://mine.example"}}}')
  write('.config/zed/settings.json', '// Mine\n{"context_servers":{"ombrel":{"command":"/mine/wrapper"}}}')
  await disconnectApp('grok')
  write('.codeium/windsurf/x')
  // The user has left it out of the offer.
  neverConnectUnasked('windsurf')
  await connectInstalledApps()
  const states = () => Promise.all(['cursor', 'codex', 'grok', 'claude-code', 'zed', 'windsurf'].map(stateOf))
  const connected = ['installed', 'connected']
  const stale = ['installed', 'stale']
  // Claude Code and Zed count as stale, as there is an entry with Ombrel's name that isn't a
  // working one of Ombrel. Both belong to the user and stay.
  expect(await states()).toEqual([
    connected,
    connected,
    ['installed', 'disconnected'],
    stale,
    stale,
    ['installed'],
  ])
  expect((await conversation()).rows.at(-1)!.content).toContain(
    'plugged my tools into Cursor and Codex (MCP)',
  )
  // The folder ~/.grok exists, but a disconnected agent gets no skill either.
  expect(existsSync(inHome('.grok/skills'))).toBe(false)

  await disconnectApp('cursor')
  // The user has taken this entry out by hand.
  write('.codex/config.toml', '')
  // Codex isn't marked as disconnected now. It stays out because autoWiredAgents still has it from
  // the first connection.
  await connectInstalledApps()
  expect((await states()).slice(0, 2)).toEqual([['installed', 'disconnected'], ['installed']])

  // This entry is Ombrel's own, but its program is gone. Putting it right isn't a first
  // connection, so it happens although Codex was connected before.
  write(
    '.codex/config.toml',
    '[mcp_servers.ombrel]\ncommand = "/gone/ombrel-daemon"\nargs = ["--mcp-stdio"]\n',
  )
  await connectInstalledApps()
  expect(await stateOf('codex')).toEqual(connected)
})

test('an entry in a file that Zed never reads moves to the right one', async () => {
  const former = 'Library/Application Support/Zed/settings.json'
  write('.config/zed/settings.json', '{}')
  write(
    former,
    JSON.stringify({ context_servers: { ombrel: { command: service(), args: ['--mcp-stdio'] } } }),
  )
  // The former file held only this entry, so it is deleted and not left behind empty.
  await connectInstalledApps()
  expect([await stateOf('zed'), existsSync(inHome(former))]).toEqual([['installed', 'connected'], false])
})

test('a local service that the environment names is connected too, but none that only stands in', async () => {
  vi.stubEnv('OMBREL_DAEMON_BIN', service())
  write('.codex/x')
  await connectInstalledApps()
  expect(await stateOf('codex')).toEqual(['installed', 'connected'])
  vi.stubEnv('OMBREL_LEAVE_APPS', '1')
  for (const path of ['.cursor/x', '.gemini/x', '.claude/x']) write(path)
  await connectInstalledApps()
  expect([await stateOf('cursor'), existsSync(inHome('.gemini/skills'))]).toEqual([['installed'], false])
  // The variable forbids only what nobody has asked for.
  expect((await connectApp('cursor')).ok).toBe(true)
})

test('agents that are not connected get a skill, and a folder of the user with its name stays', async () => {
  write('.gemini/x')
  // This folder has neither a version nor scripts/ombrel.py, so it counts as the user's. The one
  // of opencode has both, and its version 0.1 differs from the bundled one, so it is replaced.
  write('.claude/skills/ombrel/SKILL.md', '---\nname: ombrel\n---\nMine')
  write('.config/opencode/skills/ombrel/SKILL.md', '---\nname: "ombrel"\nversion: 0.1\n---\n')
  write('.config/opencode/skills/ombrel/scripts/ombrel.py', '')
  // Codex is connected in the same run, which makes its old skill superfluous, so it is removed
  // and not updated.
  write('.codex/skills/ombrel/SKILL.md', read('.config/opencode/skills/ombrel/SKILL.md'))
  write('.codex/skills/ombrel/scripts/ombrel.py', '')
  await connectInstalledApps()
  const skill = readFileSync(join(root, 'agent-skill/ombrel/SKILL.md'), 'utf8')
  expect(read('.gemini/skills/ombrel/SKILL.md')).toBe(skill)
  expect(read('.config/opencode/skills/ombrel/SKILL.md')).toBe(skill)
  expect(read('.claude/skills/ombrel/SKILL.md')).toContain('Mine')
  expect([await stateOf('codex'), existsSync(inHome('.codex/skills/ombrel'))]).toEqual([
    ['installed', 'connected'],
    false,
  ])
})

test('only an application with a window can be opened', async () => {
  // "cli" is the answer for a known application without a window, "none" for an id that no
  // application has.
  expect([await openApp('codex'), await openApp('nobody')]).toEqual(['cli', 'none'])
})
