/*
 * Exercises adding, reading and removing Ombrel's entry against real files in a temporary home
 * folder, since the promises at stake concern bytes, modes, links and inodes. Fixed samples and
 * seeded random texts go through the same cycle: write a text, add the entry, check the state,
 * remove it and compare with the text from the start. The later tests cover what that cycle can't,
 * such as refused files, foreign entries, links and a process killed in the middle of a write.
 * Each test relies on the folders and the program file that are set up before it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { parse } from 'jsonc-parser'
import { beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { random } from '../../../testing/random.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { addOwnEntry, type Flavor, readOwnEntry, removeOwnEntry, stateOfEntry } from './own-entry.ts'
import { retireFile } from './retire-file.ts'

useFreshHome()

/**
 * Asks for the home folder at each call instead of once at import, so the paths follow the home
 * folder that is current when a test runs.
 */
const inHome = (...parts: string[]) => join(homedir(), ...parts)
/**
 * The name has no extension. The flavor is passed separately in each call, so one path serves for
 * JSON and TOML alike.
 */
const file = () => inHome('settings', 'mcp')
const read = (path = file()) => readFileSync(path, 'utf8')
const stateIn = (path: string, flavor: Flavor) => stateOfEntry(readOwnEntry(path, flavor))
/**
 * Folder listings come in no guaranteed order, so they are sorted before they are compared with a
 * fixed list.
 */
const files = (folder = inHome('settings')) => readdirSync(folder).sort()

function write(text: string | Uint8Array, path = file()): void {
  writeFileSync(path, text)
  // An empty file that was written just now may belong to a program that is about to fill it.
  utimesSync(path, 1_800_000_000, 1_700_000_000)
}

// The first call is not recursive and throws if the folder exists, so it needs a home folder
// without leftovers. The empty program file matters too: an entry whose absolute command doesn't
// exist counts as "stale", and the checks for "ok" would fail.
beforeEach(() => {
  mkdirSync(inHome('settings'))
  mkdirSync(dataPath('bin'), { recursive: true })
  writeFileSync(dataPath('bin', 'ombrel-daemon'), '')
})

const ENTRY = () => ({ command: dataPath('bin', 'ombrel-daemon'), args: ['--mcp-stdio'], env: {} })

/**
 * The keys become test names. With duplicate keys a parser keeps the last value, so the entry has
 * to land in the second `mcpServers` table for its state to be "ok".
 */
const JSON_FILES: Record<string, string> = {
  empty: '',
  'white space': ' \r\n\t',
  'an empty object': '{ }',
  'one line': '{"a":1,"mcpServers":{"x":{"command":"x"}}}',
  'one line with spaces': '{ "mcpServers": { "x": { "command": "x" }, }, }',
  comments: `// Mine
{
  "mcpServers": {
    // The first
    "x": { "command": "x" }, /* and
    last */ // one
    // "y": {}
  }, // end
}`,
  'a comment in the table': '{\n\t"mcpServers": {\n\t\t// none yet\n\t}\n}\n',
  'Windows line ends': '\ufeff{\r\n    "a": [\r\n        1\r\n    ],\r\n    "mcpServers": {}\r\n}\r\n',
  'no table': '{\n  "a": 1 // one\n}',
  'no table, trailing comma': '{\n  "a": 1,\n}\n\n',
  'only a comment': '{\n  // nothing\n}',
  'null as table': '{"mcpServers": null, "a": [1,  2]}',
  'duplicate keys': '{\n "mcpServers": {"x": 1},\n "mcpServers": {"x": 1, "x": 2},\n "a": 1, "a": 2\n}',
  Chinese: '{\n  "名称": "会议 \\u4e00 🙂",\n  "mcpServers": {\n    "笔记": {"command": "笔记"}\n  }\n}',
  'commas first': '{ "a": 1\n, "mcpServers": { "x": 1\n  , "y": 2\n  }\n}',
  'a megabyte': `{\n  "history": ["${'line\\n'.repeat(180_000)}"],\n  "mcpServers": {}\n}\n`,
}

/**
 * Several samples hold text that looks like the entry's header but is none: inside a multi-line
 * string, after a `#`, below another table, or as the quoted name `"ombrel.x"`, which is a single
 * name with a dot in it.
 */
const TOML_FILES: Record<string, string> = {
  empty: '',
  plain: '# Mine\nmodel = "o"\n\n[mcp_servers.x]\ncommand = "x"\n\n[tui]\na = 1\n',
  'no line feed at the end': 'a = 1',
  'empty lines and spaces at the end': 'a = 1  \n\n \n\n',
  'Windows line ends': '\ufeffa = 1\r\n[b]\r\nc = """\r\n[mcp_servers.ombrel]\r\n"""\r\n',
  'names that look alike': `[mcp_servers."ombrel.x"]\n[tools.mcp_servers.ombrel]\na = 1\n[mcp_servers]\nombrel-x = 1\n"ombrel.y" = 2\n`,
  'commented out': '# [mcp_servers.ombrel]\n  # command = "x"\na = "[mcp_servers.ombrel]"\n',
  'dotted keys': 'mcp_servers.x.command = "x"\n',
}

const CASES: [name: string, flavor: Flavor, text: string][] = [
  ...Object.entries(JSON_FILES).map(([name, text]) => [name, 'json', text] as [string, Flavor, string]),
  ...Object.entries(TOML_FILES).map(([name, text]) => [name, 'toml', text] as [string, Flavor, string]),
]

// The second add and the second removal must report no change, which proves that both can be
// repeated. Adding again after a removal must give the same text as the first time, so nothing
// remembered from the first round may leak into the second. The mode 0640 and the backup are
// checked last, after all these rewrites.
test.each(CASES)('connecting and disconnecting gives back the same bytes: %s, %s', (_, flavor, text) => {
  write(text)
  chmodSync(file(), 0o640)
  expect(addOwnEntry(file(), flavor)).toEqual({ ok: true, path: file(), changed: true })
  expect(stateIn(file(), flavor)).toBe('ok')
  const connected = read()
  expect(addOwnEntry(file(), flavor)).toMatchObject({ ok: true, changed: false })
  expect(removeOwnEntry(file(), flavor)).toMatchObject({ ok: true, changed: true })
  expect(read()).toBe(text)
  expect(removeOwnEntry(file(), flavor)).toMatchObject({ ok: true, changed: false })
  write(text)
  expect(addOwnEntry(file(), flavor)).toMatchObject({ ok: true, changed: true })
  expect(read()).toBe(connected)
  expect(files()).toEqual(['mcp', 'mcp.bak'])
  expect([read(`${file()}.bak`), statSync(file()).mode & 0o777]).toEqual([text, 0o640])
})

/** Writes an object as people and programs do: with any indentation, comments and commas. */
function written(below: (limit: number) => number): string {
  // Takes one item by a random draw. The list is built before the draw, so items that are computed
  // use up draws even if they aren't chosen. Changing the order or number of draws changes the
  // text that belongs to each seed.
  const any = <Item>(items: Item[]) => items[below(items.length)]!
  const lineEnd = any(['\n', '\n', '\r\n'])
  const unit = any(['  ', '    ', '\t'])
  const hasComments = below(2) === 0
  // Gives a comment at one in four places, and only in files that have comments at all. `end` is
  // what follows the comment: one that starts with `//` is offered only before a line break,
  // because on the same line it would swallow the rest of the object.
  const comment = (end: string) => {
    if (!hasComments || below(4) > 0) return ''
    return any([
      ' /* "ombrel": {}, */',
      ` /* a,${lineEnd} b */`,
      ...(end.startsWith(' ') || !end ? [] : [' // é, }']),
    ])
  }
  // Nesting ends below depth 3, and one value in three is simple at any depth. The strings hold
  // braces, commas and slashes that a search without regard for quotes would mistake for syntax.
  // The list of names has "x" twice, so an object can have duplicate keys.
  const value = (depth: number): string => {
    if (depth > 3 || below(3) === 0) return any(['1', 'null', '"会, }"', '"\\" // no"', '[]', '{}', '[1, 2]'])
    return object(
      depth,
      ['x', 'y y', 'é', 'x', 'command'].filter(() => below(2) === 0),
    )
  }
  const object = (depth: number, names: string[], table?: string): string => {
    const isOnOneLine = below(4) === 0
    const gap = isOnOneLine ? any(['', ' ']) : lineEnd + unit.repeat(depth + 1)
    const closing = isOnOneLine ? gap : lineEnd + unit.repeat(depth)
    const members = names.map((name, index) => {
      const isLast = index === names.length - 1
      // A comma after the last member appears only in files with comments, and there half of the
      // time. The other files thus stay within strict JSON syntax.
      const comma = isLast && (!hasComments || below(2) === 0) ? '' : ','
      // Only the outermost call passes `table`. The slice starts at 0, 1 or 2, so the servers
      // table holds two, one or no entries, or is null.
      const inner =
        name === table ? any([object(depth + 1, ['x', 'y'].slice(below(3))), 'null']) : value(depth + 1)
      return `${gap}${comment(' ')}${JSON.stringify(name)}:${any(['', ' '])}${inner}${comment(' ')}${comma}${comment(isLast ? closing : gap)}`
    })
    return members.length > 0 ? `{${members.join('')}${closing}}` : any(['{}', '{ }', `{${closing}}`])
  }
  // Each name stays with a chance of two in three, so the servers table can be missing, single or
  // duplicate.
  const names = ['a', 'mcpServers', 'b', 'mcpServers'].filter(() => below(3) > 0)
  return `${any(['', '', '\ufeff'])}${comment(' ')}${object(0, names, 'mcpServers')}${any(['', lineEnd])}`
}

test('generated files keep everything else, and get their bytes back', () => {
  const parsed = (text: string) => parse(text.replace('\ufeff', ''), [], { allowTrailingComma: true })
  for (let seed = 1; seed <= 1000; seed++) {
    const text = written(random(seed))
    const about = `${seed}: ${JSON.stringify(text)}`
    write(text)
    expect(addOwnEntry(file(), 'json'), about).toMatchObject({ ok: true, changed: true })
    const connected = read()
    // `mcpServers` can be undefined or null here. Spreading either adds nothing, so the expected
    // table then holds Ombrel's entry alone.
    const { mcpServers, ...others } = parsed(text)
    expect(parsed(connected), about).toEqual({ ...others, mcpServers: { ...mcpServers, ombrel: ENTRY() } })
    expect(addOwnEntry(file(), 'json'), about).toMatchObject({ ok: true, changed: false })
    expect(removeOwnEntry(file(), 'json'), about).toMatchObject({ ok: true, changed: true })
    expect(read(), about).toBe(text)

    // Without knowing what was there before, an empty table may be left behind, and nothing else.
    write(connected)
    // The removal before this one succeeded and so forgot the earlier text. This one has to cut
    // the entry out of the connected text by itself.
    removeOwnEntry(file(), 'json')
    // With other servers in the table the bytes must match again. A text such as
    // `{"mcpServers":null}` can't be restored, and ends with `{}` as its table.
    if (Object.keys(mcpServers ?? {}).length > 0) expect(read(), about).toBe(text)
    else expect(parsed(read()), about).toEqual({ ...others, mcpServers: {} })
  }
})

/**
 * The order counts: keys without a table come first, since a key after `[tui]` would belong to
 * that table. Any subset is therefore still the same kind of file.
 */
const TOML_PIECES = [
  'a = 1',
  '"b c" = "[mcp_servers.ombrel]" # x',
  'd = """\n[mcp_servers.ombrel]\ncommand = "no"\n"""',
  "e = '''\n[[x]] \" '''",
  'f = [ # [\n  "]", 1,\n]',
  'g = { h = "}", i = [1, 2] }',
  'j = "\\\\" # "',
  'l = """a\\""" b"""',
  '',
  '[tui] # 会议\nz = 1',
  '[mcp_servers.y]\ncommand = "y"\nargs = [\n  "a",\n]',
  '[mcp_servers."ombrel.z"]\ncommand = "no"',
  '[[list]]\nq = 1',
]

test('generated TOML files keep each line, and get their bytes back', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const below = random(seed)
    const pieces = TOML_PIECES.filter(() => below(2) === 0)
    const lineEnd = below(3) === 0 ? '\r\n' : '\n'
    // The line ends inside multi-line strings are replaced as well. The text ends with up to three
    // line ends, and may consist of nothing else if no piece was drawn.
    const text = (pieces.join('\n') + '\n'.repeat(below(4))).replaceAll('\n', lineEnd)
    write(text)
    addOwnEntry(file(), 'toml')
    // Everything up to the last visible character must stand unchanged at the start, so the entry
    // may only be appended.
    expect([read().startsWith(text.trimEnd()), stateIn(file(), 'toml')], `${seed}`).toEqual([true, 'ok'])
    removeOwnEntry(file(), 'toml')
    expect(read(), `${seed}`).toBe(text)
  }
})

test.each<[name: string, flavor: Flavor, text: string | Uint8Array, reason: string]>([
  ['broken', 'json', '{"mcpServers": {"x": 1', 'syntax'],
  ['a list', 'json', '[]', 'shape'],
  ['a list of servers', 'zed', '{"context_servers": []}', 'shape'],
  ['not UTF-8', 'json', Buffer.from('{"a": "\xe9"}', 'latin1'), 'shape'],
  ['never closed', 'toml', 'a = """\n[mcp_servers.ombrel]\n', 'syntax'],
  ['one inline table', 'toml', 'mcp_servers = { ombrel = { command = "x" } }\n', 'shape'],
])('a file that is %s stays untouched', (_, flavor, text, reason) => {
  write(text)
  const before = statSync(file())
  for (const change of [addOwnEntry, removeOwnEntry]) {
    expect(change(file(), flavor)).toMatchObject({ ok: false, reason })
  }
  // Compares bytes, because decoding as UTF-8 would turn different invalid bytes into the same
  // replacement character.
  expect(readFileSync(file())).toEqual(Buffer.from(text))
  // The same inode shows that the file wasn't even replaced by an equal one, and the listing shows
  // that no backup was made.
  expect([statSync(file()).ino, files()]).toEqual([before.ino, ['mcp']])
})

test('a table that was made for the entry goes away with it, even when the application has written its file meanwhile', () => {
  write('{\n  "starts": 1\n}\n')
  addOwnEntry(file(), 'json')
  // The text now differs from what was written when connecting, so the remembered text can't be
  // put back: that would lose `"user"` and set `"starts"` to 1 again. What still helps is the
  // knowledge that the table was made for the entry.
  write(`${JSON.stringify({ ...JSON.parse(read()), starts: 2, user: 'a' }, null, 2)}\n`)
  removeOwnEntry(file(), 'json')
  expect(read()).toBe('{\n  "starts": 2,\n  "user": "a"\n}\n')
})

test('a file that was made for the entry goes away with it, unless somebody else has written there', () => {
  for (const flavor of ['json', 'zed', 'toml'] as const) {
    // There is no file yet, so adding creates it. Removal then deletes it without leaving a
    // backup.
    addOwnEntry(file(), flavor)
    expect(removeOwnEntry(file(), flavor)).toMatchObject({ ok: true, changed: true, deleted: true })
    expect(files()).toEqual([])
  }
  addOwnEntry(file(), 'json')
  write(JSON.stringify({ ...JSON.parse(read()), theme: 'dark' }))
  removeOwnEntry(file(), 'json')
  expect(read()).toBe('{"theme":"dark"}')
})

test('an entry that starts a former program of Ombrel is corrected where it stands', () => {
  write(`{
  "mcpServers": {
    "ombrel": {
      "command": "/old/ombrel-daemon", // mine
      "disabled": false,
      "env": { "PROXY": "p" }
    }, "x": {}
  }
}`)
  // The absolute path `/old/ombrel-daemon` doesn't exist, which makes the entry stale. Its file
  // name is still that of the service, so it doesn't count as the user's own.
  expect(stateIn(file(), 'json')).toBe('stale')
  addOwnEntry(file(), 'json')
  expect(read()).toBe(`{
  "mcpServers": {
    "ombrel": {
      "command": ${JSON.stringify(ENTRY().command)}, // mine
      "disabled": false,
      "env": { "PROXY": "p" },
      "args": [
        "--mcp-stdio"
      ]
    }, "x": {}
  }
}`)
  // Nothing was remembered, because the entry was there before the correction. Removal therefore
  // edits the text, and `"x"` moves to a line of its own.
  removeOwnEntry(file(), 'json')
  expect(read()).toBe('{\n  "mcpServers": {\n    "x": {}\n  }\n}')

  write(
    '[ mcp_servers . "ombrel" ] # mine\n  command = "/old/ombrel-daemon" # old\n  enabled = true\n\n[mcp_servers.ombrel.env]\nA = "1"\n',
  )
  expect(stateIn(file(), 'toml')).toBe('stale')
  addOwnEntry(file(), 'toml')
  expect(read()).toBe(
    `[ mcp_servers . "ombrel" ] # mine\n  command = "${ENTRY().command}"\n  args = ["--mcp-stdio"]\n  enabled = true\n\n[mcp_servers.ombrel.env]\nA = "1"\n`,
  )
  // The `env` sub-table belongs to the entry and goes with it. The file stays, though empty, since
  // it wasn't made for the entry.
  removeOwnEntry(file(), 'toml')
  expect(read()).toBe('')
})

test.each([
  [
    '[mcp_servers]\nx = 1\nombrel = { args = ["--mcp-stdio"], command = "C" } # mine\ny = 2\n',
    '[mcp_servers]\nx = 1\ny = 2\n',
  ],
  [
    'a = 1\nmcp_servers.ombrel.command = \'C\'\nmcp_servers."ombrel".args = [ # one\n  "--mcp-stdio",\n]\n\n[b]\n',
    'a = 1\n\n[b]\n',
  ],
  ['a = 1\r\nmcp_servers.ombrel = { command = "C", args = ["--mcp-stdio"] }', 'a = 1\r\n'],
  ['[mcp_servers.ombrel]\ncommand = "C"\nargs = ["--mcp-stdio"]\n\n# Yours\n[b]\n', '# Yours\n[b]\n'],
])('an entry is found and removed in each way in which TOML writes it', (text, rest) => {
  // Only the first capital C is replaced, so a new case must not have one before its command.
  write(text.replace('C', ENTRY().command))
  expect(readOwnEntry(file(), 'toml')).toEqual({
    isPresent: true,
    command: ENTRY().command,
    args: ['--mcp-stdio'],
  })
  expect(stateIn(file(), 'toml')).toBe('ok')
  removeOwnEntry(file(), 'toml')
  expect(read()).toBe(rest)
})

test.each<[flavor: Flavor, text: string]>([
  ['json', '{"mcpServers":{"ombrel":{"command":"/mine/wrapper","args":["a"]}}}'],
  ['json', '{"mcpServers":{"ombrel":{"type":"http","url":"https://mine.example"}}}'],
  ['zed', '// Mine\n{"context_servers":{"ombrel":{"command":{"path":"mine","args":[]}}}}'],
  ['toml', '[mcp_servers.ombrel]\ncommand = "npx"\nargs = ["mine"]\n'],
  [
    'toml',
    '[mcp_servers.ombrel]\nurl = "https://mine.example"\n\n[mcp_servers.ombrel.http_headers]\nKey = "mine"\n',
  ],
])(
  'an entry of the same name that leads elsewhere is replaced or removed, and stays in the backup: %s %s',
  (flavor, text) => {
    for (const [change, state] of [
      [addOwnEntry, 'ok'],
      [removeOwnEntry, 'none'],
    ] as const) {
      write(text)
      // An entry that leads elsewhere asks for the "last" backup, so even an old backup has to
      // give way to the text with the user's entry.
      writeFileSync(`${file()}.bak`, 'From long ago')
      expect(change(file(), flavor)).toMatchObject({ ok: true, changed: true })
      expect([stateIn(file(), flavor), readFileSync(`${file()}.bak`, 'utf8')]).toEqual([state, text])
      // The search is case-sensitive: the comment `// Mine` may stay, while each part of the
      // foreign entry contains "mine" in small letters.
      expect(read()).not.toContain('mine')
    }
  },
)

test('links stay links, a file with two names stays one file, and a read-only file is not replaced', () => {
  write('{}', inHome('real'))
  symlinkSync('../real', file())
  addOwnEntry(file(), 'json')
  // The link is relative to the settings folder and leads to a file in the home folder. The new
  // text goes to that file, but the backup lies beside the link.
  expect([readlinkSync(file()), stateIn(inHome('real'), 'json'), files()]).toEqual([
    '../real',
    'ok',
    ['mcp', 'mcp.bak'],
  ])
  removeOwnEntry(file(), 'json')
  expect([readlinkSync(file()), read()]).toEqual(['../real', '{}'])

  // The link leads to a file whose folders don't exist either. Adding creates them, and the new
  // file is readable by its owner alone.
  symlinkSync('missing/folder/new', inHome('dangling'))
  addOwnEntry(inHome('dangling'), 'zed')
  expect(JSON.parse(read(inHome('missing/folder/new')))).toEqual({ context_servers: { ombrel: ENTRY() } })
  expect(statSync(inHome('missing/folder/new')).mode & 0o777).toBe(0o600)
  symlinkSync('loop', inHome('loop'))
  expect(addOwnEntry(inHome('loop'), 'json')).toMatchObject({ ok: false, reason: 'read' })

  write('{}', inHome('one'))
  linkSync(inHome('one'), inHome('two'))
  // Replacing the file by renaming a new one over it would separate the two names, and the second
  // would keep the old text.
  addOwnEntry(inHome('one'), 'json')
  expect(stateIn(inHome('two'), 'json')).toBe('ok')

  chmodSync(inHome('one'), 0o444)
  expect(removeOwnEntry(inHome('one'), 'json')).toMatchObject({ ok: false, reason: 'write' })
  expect(stateIn(inHome('two'), 'json')).toBe('ok')
})

test('an empty file that was written just now is left to the program that is writing it', () => {
  // Skips the `write` helper on purpose, so the modification time is the present and the file
  // counts as busy.
  writeFileSync(file(), '')
  expect(addOwnEntry(file(), 'json')).toMatchObject({ ok: false, reason: 'busy' })
  expect([read(), files()]).toEqual(['', ['mcp']])
})

test('a kill at any moment leaves the old or the new file, also one with two names', {
  timeout: 120_000,
}, async () => {
  // About a megabyte makes each write take longer, which gives the kill a chance to land in the
  // middle of one.
  const old = `{\n  "history": ["${'x'.repeat(1_000_000)}"],\n  "mcpServers": {}\n}\n`
  write(old)
  addOwnEntry(file(), 'json')
  const connected = read()
  linkSync(file(), inHome('second name'))
  const module = join(import.meta.dirname, 'own-entry.ts')
  const program = `
    import { addOwnEntry, removeOwnEntry } from ${JSON.stringify(module)}
    console.log('ready')
    for (;;) for (const change of [removeOwnEntry, addOwnEntry]) change(${JSON.stringify(file())}, 'json')`
  for (let round = 0; round < 12; round++) {
    // The first six rounds run with two names for the file, the other six with one, so both ways
    // of writing are interrupted.
    if (round === 6) rmSync(inHome('second name'))
    const running = spawn(process.execPath, ['--input-type=module', '-e', program], {
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    // Waits for "ready", so the random delay of up to 150 ms falls into the loop of changes and
    // not into the start of the process.
    await once(running.stdout, 'data')
    await wait(Math.random() * 150)
    running.kill('SIGKILL')
    await once(running, 'close')
    const isWhole = () => expect([old, connected].includes(read())).toBe(true)
    // The process that writes a file with two names may still be at work.
    if (round < 6) await vi.waitFor(isWhole)
    else isWhole()
  }
  // Both outcomes of the last kill lead to the old text here: a connected file is restored, and an
  // old one needs no change. The listing also shows that no temporary files are left.
  removeOwnEntry(file(), 'json')
  expect([read() === old, files()]).toEqual([true, ['mcp', 'mcp.bak']])
})

test('a file that the application never reads is deleted if Ombrel alone has written it', () => {
  write('{}')
  addOwnEntry(file(), 'zed')
  writeFileSync(`${file()}.bak`, 'mine')
  // A plain removal would give back `{}`. Here the file goes entirely, because its single member
  // is the servers table and that holds only Ombrel's entry. The backup isn't touched.
  expect(retireFile(file(), 'zed')).toMatchObject({ ok: true, deleted: true })
  expect(files()).toEqual(['mcp.bak'])
  expect(retireFile(file(), 'zed')).toMatchObject({ ok: true, changed: false })

  // Each text has something of the user's: another member in the first, a comment in the second.
  // Either one leads to a plain removal, and the exact comparison rules out a `deleted` flag in
  // the result.
  for (const text of ['{"theme": "x"}', '// mine\n{}']) {
    write(text)
    addOwnEntry(file(), 'zed')
    expect(retireFile(file(), 'zed')).toEqual({ ok: true, path: file(), changed: true })
    expect(existsSync(file())).toBe(true)
  }
})
