/*
 * Checks the complete command lines with which coding agents are started, and the limits that come
 * with them. Most tests first write settings, folders or links below the home folder, then call
 * `agentArguments`, `readerArgs` or the functions of the fence and compare the result. The hooks
 * for Claude Code are also run: their commands are taken out of the `--settings` argument and
 * started with `sh`, so the exit code shows what would be refused. As the arguments depend on
 * files on disk, the writing has to come before the call.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { AgentId } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { agentArguments } from './command-line.ts'
import { claudeWorkspaceRules } from './limits/claude-permissions.ts'
import { fenceProfile, SANDBOX_EXEC, withFence } from './limits/fence.ts'
import { readerArgs } from './reader-agent.ts'

// Many tests compare whole lists of arguments, so a setting that they didn't write themselves
// would change the results.
useFreshHome()

const at = (level: WorkspaceAccess['level'], path = '/work/app'): WorkspaceAccess => ({ path, level })

/**
 * Written out instead of imported from the code under test, so that a changed or lost flag fails
 * here. Splitting at spaces is fine, since no argument contains one. The quotation marks belong to
 * the value, as no shell removes them.
 */
const CODEX = [
  ...'exec --skip-git-repo-check --json --ignore-rules -c approval_policy="never"'.split(' '),
  ...['-c', 'sandbox_workspace_write.writable_roots=[]'],
]

const AS_JSON = ['--output-format', 'json', '--print-timeout', '3h']
const CURSOR = ['-p', '--trust', '--output-format', 'text']

// The columns are the agent, its program, the workspace, the log path and the expected arguments.
// The program only matters for "gemini": a path that ends in "agy" gets the arguments of
// Antigravity, while "/opt/gemini" without files gets none, even with a workspace and a log.
test.each<[AgentId, string, WorkspaceAccess | undefined, string | undefined, string[]]>([
  ['gemini', '/opt/agy', undefined, undefined, AS_JSON],
  ['gemini', '/opt/agy', at('read'), undefined, [...AS_JSON, '--add-dir', '/work/app']],
  [
    'gemini',
    'agy',
    at('edit'),
    '/logs/1.log',
    [...AS_JSON, ...'--add-dir /work/app --mode accept-edits --log-file /logs/1.log.agy.log'.split(' ')],
  ],
  ['gemini', '/opt/gemini', at('run'), '/logs/1.log', []],
  ['codex', '/opt/codex', undefined, undefined, [...CODEX, ...'--sandbox read-only -'.split(' ')]],
  [
    'codex',
    '/opt/codex',
    at('read'),
    undefined,
    [...CODEX, ...'-C /work/app --sandbox read-only -'.split(' ')],
  ],
  [
    'codex',
    '/opt/codex',
    at('run'),
    undefined,
    [...CODEX, ...'-C /work/app --sandbox workspace-write -'.split(' ')],
  ],
  ['cursor', '/opt/cursor-agent', at('edit'), undefined, CURSOR],
  ['cursor', '/opt/cursor-agent', at('run'), undefined, [...CURSOR, '--force']],
])(
  'the agent %s with the program %s gets the right arguments',
  async (id, executable, workspace, logPath, args) => {
    expect(await agentArguments(id, executable, { workspace, logPath })).toEqual(args)
  },
)

// The agents get the folders of the files, not the files. Slicing off `AS_JSON` leaves just the
// part that depends on them.
test('Antigravity and the older Gemini program may read the files that came with their task', async () => {
  const files = ['/files/1/plan.pdf', '/files/2/a.png']
  const args = await agentArguments('gemini', 'agy', { files })
  expect(args.slice(AS_JSON.length).join(' ')).toBe('--add-dir /files/1 --add-dir /files/2')
  expect((await agentArguments('gemini', 'gemini', { files })).join(' ')).toBe(
    '--include-directories /files/1 --include-directories /files/2',
  )
})

/**
 * The path is relative to the home folder, and `join` with ".." gives its parent:
 * ".claude/settings.json" creates ".claude". Text is written as it is, which the TOML of Codex
 * needs, and anything else as JSON.
 */
function write(path: string, value: unknown): void {
  mkdirSync(join(homedir(), path, '..'), { recursive: true })
  writeFileSync(join(homedir(), path), typeof value === 'string' ? value : JSON.stringify(value))
}

test('without a workspace, Claude Code may only use the web and the servers that the user has allowed', async () => {
  const table = 'mcp__lumo__list_tables'
  // Only the first of these may come through. "mcp__lumox__y" starts like a rule for "lumo" but
  // names another server, which is why a rule must go on with "__" after the name. The number
  // stands for settings of a wrong type.
  write('.claude/settings.json', { permissions: { allow: [table, 'Bash(rm *)', 'mcp__lumox__y', 7] } })
  // `table` is allowed in both files but expected once in the arguments.
  write('.claude/settings.local.json', {
    permissions: { allow: ['mcp__home', table, 'mcp__ombrel__wiki__search'] },
  })
  const lumo = { url: 'https://lumo.example', headers: { Authorization: 'Bearer secret' } }
  // "home" is defined twice, and the definition for the home folder wins. "unallowed" has no rule
  // and is left out. The user's own "ombrel" must give way to the service of the same name.
  write('.claude.json', {
    mcpServers: {
      lumo,
      unallowed: { command: 'x' },
      ombrel: { command: 'old' },
      home: { command: 'general' },
    },
    projects: { [homedir()]: { mcpServers: { home: { command: 'mine' } } } },
  })

  const serverFile = join(homedir(), '.ombrel/cache/claude-mcp.json')
  expect(await agentArguments('claude', 'claude', {})).toEqual([
    ...[
      '-p',
      '--output-format',
      'stream-json',
      '--verbose',
      '--include-partial-messages',
      '--strict-mcp-config',
      '--mcp-config',
      serverFile,
    ],
    ...'--setting-sources user --permission-mode default'.split(' '),
    ...'--disallowedTools EnterWorktree Bash Edit Write MultiEdit NotebookEdit --allowedTools WebSearch WebFetch'.split(
      ' ',
    ),
    ...['mcp__ombrel__wiki__search', table, 'mcp__home'],
  ])
  const service = { command: join(homedir(), '.ombrel/bin/ombrel-daemon'), args: ['--mcp-stdio'] }
  expect(JSON.parse(readFileSync(serverFile, 'utf8'))).toEqual({
    mcpServers: { lumo, home: { command: 'mine' }, ombrel: service },
  })
  // The mask drops the bits for the type of the file. Only the owner may read it, because the
  // headers of a server can contain a token.
  expect(statSync(serverFile).mode & 0o777).toBe(0o600)
})

test('if the file with the servers can’t be written, Claude Code runs without servers and with the same limits', async () => {
  write('.claude/settings.json', { permissions: { allow: ['mcp__ombrel__wiki__search'] } })
  // A file where the folder should be makes writing the list of servers fail.
  write('.ombrel/cache', 'a file in the way')
  const args = await agentArguments('claude', 'claude', { workspace: at('read', '/work/app/') })
  // The first five arguments are the same for each run. `--strict-mcp-config` stays although
  // `--mcp-config` is gone, and the rule for "ombrel" is gone too. The slash at the end of the
  // workspace must not be doubled in the rule.
  expect(args.slice(5)).toEqual([
    ...'--add-dir /work/app/ --strict-mcp-config --setting-sources user --permission-mode default'.split(' '),
    ...'--disallowedTools EnterWorktree Bash Edit Write MultiEdit NotebookEdit --allowedTools WebSearch WebFetch'.split(
      ' ',
    ),
    'Read(///work/app/**)',
  ])
})

test('the level of a workspace decides what Claude Code may do in it', async () => {
  const count = (level: WorkspaceAccess['level']) => claudeWorkspaceRules(at(level)).length
  // The counts hold for a folder with a single path form. A new rule or command for a level has to
  // be counted here on purpose.
  expect([count('read'), count('edit'), count('run')]).toEqual([1, 5, 43])
  expect(claudeWorkspaceRules(at('run'))).toContain('Bash(npm run *)')
  const forbidden = async (level: WorkspaceAccess['level']) => {
    const args = await agentArguments('claude', 'claude', { workspace: at(level) })
    return args.join(' ').match(/--disallowedTools (.*) --allowed/)?.[1]
  }
  expect([await forbidden('read'), await forbidden('edit'), await forbidden('run')]).toEqual([
    'EnterWorktree Bash Edit Write MultiEdit NotebookEdit',
    'EnterWorktree Bash',
    'EnterWorktree',
  ])
})

test('Claude Code may use its workspace and the attached files by each path that leads there', async () => {
  const [real, link] = [join(homedir(), 'real'), join(homedir(), 'link')]
  write('real/data.csv', '1,2')
  symlinkSync(real, link)
  const args = await agentArguments('claude', 'claude', {
    workspace: at('edit', link),
    files: [`${link}/data.csv`],
  })
  const places = [link, real]
  // The path that was given comes first, then the real one. A file below the link likewise gets a
  // rule for both paths.
  expect(args.slice(args.indexOf('--add-dir') + 1, args.indexOf('--strict-mcp-config'))).toEqual(places)
  const rules = places.flatMap((path) => [
    `Edit(//${path}/**)`,
    `Read(//${path}/**)`,
    `Read(//${path}/data.csv)`,
  ])
  expect(args).toEqual(expect.arrayContaining(rules))
})

test('a rule for Claude Code doesn’t end at a parenthesis in the name of a folder or a file', async () => {
  const args = await agentArguments('claude', 'claude', {
    workspace: at('read', '/w/Plan (final) v2'),
    files: ['/a (1) b.csv'],
  })
  // Each parenthesis becomes "?", which stands for one character in a pattern, so the closing one
  // of the rule is the only one left.
  expect(args.filter((argument) => argument.startsWith('Read('))).toEqual([
    'Read(///w/Plan ?final? v2/**)',
    'Read(///a ?1? b.csv)',
  ])
})

// The name passes through a JavaScript string, shell quoting, awk and JSON. Quotes, brackets, a
// command substitution, a backslash at the end and letters outside of ASCII would each show a
// mistake in one of them.
test.each(['app', 'it’s "new" [1]', "it's `$(exit)` \\", '项目', 'é'])(
  'whatever the user’s settings allow, Claude Code only changes files in its workspace: %s',
  async (name) => {
    const real = join(homedir(), name)
    const link = join(homedir(), 'link')
    mkdirSync(join(real, 'src'), { recursive: true })
    // The sibling's path starts with that of the workspace, so a comparison without a slash at the
    // end would let it pass.
    mkdirSync(`${real}-2`)
    writeFileSync(`${real}-2/a.ts`, '')
    symlinkSync(real, link)
    // What somebody else's project may bring along.
    const links = {
      out: `${real}-2`,
      'out.ts': `../${name}-2/a.ts`,
      'new.ts': `${real}-2/new.ts`,
      'line.ts': 'b\n',
      'b\n': `${real}-2/a.ts`,
      b: 'src/b.ts',
      loop: 'loop',
      inside: 'src',
    }
    // "new.ts" leads to a file that doesn't exist yet and would be created outside. "line.ts"
    // leads to a name with a line break at its end: if the shell dropped that, it would follow "b"
    // into "src" and allow the change.
    for (const [from, to] of Object.entries(links)) symlinkSync(to, join(real, from))
    const args = await agentArguments('claude', 'claude', { workspace: at('edit', link) })
    const settings = JSON.parse(args[args.indexOf('--settings') + 1]!)
    const [{ matcher, hooks }, ofHelpers] = settings.hooks.PreToolUse
    expect(matcher.split('|')).toContain('Write')
    // The call goes to the hook as one line of JSON on its standard input. The other paths in it
    // lie inside of the workspace and must not count as the file's.
    const exitCode = (input: object) =>
      spawnSync('sh', ['-c', hooks[0].command], {
        input: JSON.stringify({ transcript_path: `${real}/log`, cwd: real, tool_input: input }),
      }).status
    // In JSON, this is about three million characters on one line, with an escaped quotation mark
    // at the start. It comes once before and once after the path.
    const large = `"${'x\n'.repeat(1_000_000)}`
    const allowed = [
      { file_path: `${real}/src/a.ts`, content: large },
      { content: large, file_path: `${real}/new/folder/a.ts` },
      { notebook_path: `${link}/a.ipynb` },
      { file_path: `${real}/inside/a.ts` },
      { file_path: `${real}/b` },
    ]
    expect(allowed.map(exitCode)).toEqual(allowed.map(() => 0))
    // In the first case, the content imitates a path inside, but its quotation marks are escaped
    // in JSON. "none/../../a.ts" is refused because ".." follows a folder that doesn't exist. Two
    // paths, a relative one or none at all are refused as well.
    const refused = [
      { file_path: `${real}-2/a.ts`, content: `"file_path":"${real}/a.ts"` },
      ...[
        'out/a.ts',
        'out/new/a.ts',
        'out.ts',
        'new.ts',
        'line.ts',
        'loop',
        'loop/a.ts',
        'none/../../a.ts',
      ].map((path) => ({ file_path: `${real}/${path}` })),
      { file_path: `${real}/a.ts`, notebook_path: `${real}-2/a.ts` },
      { file_path: 'a.ts' },
      {},
    ]
    expect(refused.map(exitCode)).toEqual(refused.map(() => 2))
    const helper = (input: object) =>
      spawnSync('sh', ['-c', ofHelpers.hooks[0].command], { input: JSON.stringify({ tool_input: input }) })
    // The prompt only mentions isolation. Its escaped quotation marks keep it from matching,
    // unlike the real field in the next check.
    expect(helper({ prompt: 'Explain {"isolation":"worktree"}' }).status).toBe(0)
    for (const isolation of ['worktree', 'remote']) expect(helper({ prompt: 'Go', isolation }).status).toBe(2)
  },
)

test.skipIf(existsSync(SANDBOX_EXEC))(
  'without the fence, the commands of Claude Code get a sandbox, which stays closed to the user’s other folders',
  async () => {
    // "~/notes" is resolved from the home folder and "../site" from /work/app, which gives
    // /work/site. "/work" must be missing from the result, since closing it would close the
    // workspace too.
    write('.claude/settings.json', {
      permissions: { additionalDirectories: ['~/notes', '/work', '../site'] },
    })
    const sandboxAt = async (level: WorkspaceAccess['level']) => {
      const args = await agentArguments('claude', 'claude', { workspace: at(level) })
      return JSON.parse(args[args.indexOf('--settings') + 1]!).sandbox
    }
    expect(await sandboxAt('run')).toMatchObject({
      enabled: true,
      failIfUnavailable: true,
      filesystem: { denyWrite: [join(homedir(), 'notes'), '/work/site'] },
    })
    // At this level, Bash is forbidden anyway, so there are no commands to put into a sandbox.
    expect(await sandboxAt('edit')).toBeUndefined()
  },
)

test('a reader has no tools, and its arguments don’t contain the task', () => {
  expect(readerArgs('claude')).toEqual(expect.arrayContaining(['--tools', '', '--strict-mcp-config']))
  const off = ['shell_tool', 'view_image', 'plugins', 'apps', 'multi_agent', 'goals']
  expect(readerArgs('codex')).toEqual([
    ...[...CODEX, '--sandbox', 'read-only', ...off.flatMap((tool) => ['-c', `features.${tool}=false`])],
    ...['-c', 'web_search="disabled"', '-'],
  ])
  expect(() => readerArgs('gemini')).toThrow('Antigravity cannot run as a reader.')
  expect(() => readerArgs('cursor')).toThrow('Cursor Agent cannot run as a reader.')
})

test('Codex can only be a reader if all of its tool servers can be switched off', () => {
  // The table "ombrel.env" belongs to a server and isn't one itself, so two switches are expected
  // for three tables.
  const servers =
    '[mcp_servers.ombrel]\ncommand = "x"\n[mcp_servers.ombrel.env]\nA = "1"\n[mcp_servers.git-hub]\n'
  write('.codex/config.toml', `model = "o"\n# mcp_servers are below\n${servers}`)
  expect(readerArgs('codex').filter((argument) => argument.includes('mcp_servers'))).toEqual([
    'mcp_servers.ombrel.enabled=false',
    'mcp_servers.git-hub.enabled=false',
  ])
  // A server with a quoted name leads to an error, rather than to a reader that still has this
  // server.
  write('.codex/config.toml', `${servers}[mcp_servers."my mail"]\n`)
  expect(() => readerArgs('codex')).toThrow('Codex CLI cannot run as a reader.')
})

test('behind the fence, an agent can write to a workspace with the level "edit", even if its path contains a link', () => {
  const real = join(homedir(), 'real "app"')
  const link = join(homedir(), 'link')
  mkdirSync(real)
  symlinkSync(real, link)
  const line = (path: string) => `(allow file-write* (subpath "${path.replaceAll('"', '\\"')}"))`

  const profile = fenceProfile(at('edit', link)).split('\n')
  // The fixed rules come first, then the workspace by its given path and its real one.
  expect(profile.slice(0, 5)).toEqual([
    ...['(version 1)', '(allow default)', '(deny file-write*)'],
    ...[line(link), line(real)],
  ])
  expect(fenceProfile(at('edit', real))).not.toContain(line(link))
  expect(fenceProfile(at('read', link))).not.toContain(line(real))
  // The full stop in this home folder shows that the path is escaped in the regular expression,
  // where it would otherwise match any character.
  const ofOther = fenceProfile(at('read'), '/Users/m.l')
  expect(ofOther).toContain('(allow file-write* (regex #"^/Users/m\\.l/\\.claude\\.json"))')
  // The rest of this folder instructs agents, and the assistant too.
  expect(ofOther.match(/\/Users\/m\.l\/.*ombrel.*/gi)).toEqual(['/Users/m.l/.ombrel/logs"))'])
})

test('there is no fence without a workspace, for Codex, or if the caller or the environment switches it off', () => {
  const open = { program: '/opt/agent', args: ['-p'] }
  expect(withFence('claude', undefined, '/opt/agent', ['-p'])).toEqual(open)
  expect(withFence('codex', at('edit'), '/opt/agent', ['-p'])).toEqual(open)
  expect(withFence('claude', at('edit'), '/opt/agent', ['-p'], true)).toEqual(open)
  // Set only now, so that each check above has its own single reason for the missing fence.
  vi.stubEnv('OMBREL_NO_FENCE', '1')
  expect(withFence('claude', at('edit'), '/opt/agent', ['-p'])).toEqual(open)
  // At the level "read", Antigravity has no mode that keeps it from changing files, so it must not
  // start without the fence.
  expect(() => withFence('gemini', at('read'), '/opt/agent', ['-p'])).toThrow('there is no fence')
  vi.unstubAllEnvs()
})
