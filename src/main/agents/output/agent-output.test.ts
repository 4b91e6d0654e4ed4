/*
 * Checks how the printed output of three agents becomes steps, texts, limits and a final result in
 * one common form. Claude Code and Codex print one JSON event per line. `claudeEvents()` and
 * `codexEvents()` each make a parser that must get the lines of one run in order, because later
 * events depend on earlier ones. `parseClaudeStreamLine` reads a single line by itself, while
 * `claudeResult` and `antigravityResult` read a whole output. Small helpers build the events.
 */
import { expect, test } from 'vitest'
import { antigravityResult } from './antigravity-answer.ts'
import { claudeEvents, claudeResult, parseClaudeStreamLine } from './claude-events.ts'
import { codexEvents } from './codex-events.ts'

/**
 * The tables of `test.each` use these helpers while the file is still loading, so they have to
 * stand above the tables.
 */
const calls = (...content: unknown[]) => JSON.stringify({ type: 'assistant', message: { content } })
const call = (name: string, input: object) => ({ type: 'tool_use', name, input })
const limit = (info: object) => JSON.stringify({ type: 'rate_limit_event', rate_limit_info: info })
/**
 * The day is used to 40 percent and the week is used up, so only the week's end, 9, tells when
 * work can go on.
 */
const full = {
  unifiedWindows: { day: { utilization: 0.4, resetsAt: 5 }, week: { utilization: 1, resetsAt: 9 } },
}

// Line breaks and double spaces in a command become single spaces. An unknown tool is described by
// a text in its input: "docs" and not the number 3. A detail has at most 200 characters, so 250
// become 199 and an ellipsis. Words alone and broken JSON give no event.
test.each([
  [calls(call('Read', { file_path: 'src/app.ts' })), [{ tool: 'Read', detail: 'src/app.ts' }]],
  [
    calls(
      { type: 'text', text: 'Let me look.' },
      call('Bash', { description: 'Run the tests', command: ' npm\n test ' }),
      call('Odd', { limit: 3, where: 'docs' }),
    ),
    [
      { tool: 'Bash', detail: 'npm test' },
      { tool: 'Odd', detail: 'docs' },
    ],
  ],
  [calls(call('Bash', { command: 'x'.repeat(250) })), [{ tool: 'Bash', detail: `${'x'.repeat(199)}…` }]],
  [calls({ type: 'text', text: 'Only words' }), undefined],
  ['not json', undefined],
  ['{"type":"assistant"', undefined],
])('the steps in an event of Claude Code are read (case %#)', (line, steps) => {
  expect(parseClaudeStreamLine(line)).toEqual(steps ? { kind: 'steps', steps } : null)
})

test('a call of a tool is only told once it has ended, with what has become of it', () => {
  // The path is the same as the id, so the detail of a step shows which call it belongs to.
  const step = (id: string, name: string) => calls({ ...call(name, { path: id }), id })
  // A result names its call only by the id. Without an error text it counts as a success.
  const ended = (id: string, error?: string) =>
    JSON.stringify({
      type: 'user',
      message: {
        content: [
          { type: 'tool_result', tool_use_id: id, is_error: error !== undefined, content: error ?? 'ok' },
        ],
      },
    })
  // "b" ends before "a", so the steps must come in the order of the results. "f" gets no result
  // and must not appear at all.
  const claude = [
    ...[step('a', 'Write'), step('b', 'Edit'), step('c', 'Bash'), step('d', 'Bash'), step('e', 'Bash')],
    ...[ended('b', 'File has not been read yet.'), ended('a'), ended('c')],
    ...[ended('d', 'Exit code 3\n5'), ended('e', 'rm in /app/src needs approval.')],
    step('f', 'Bash'),
  ]
  const run = { type: 'command_execution', command: '/bin/bash -lc x' }
  // Exit code 1 without any output isn't a failure: `grep`, for one, ends like this when it finds
  // nothing. With "x: not found" as output, the same code is one.
  const codex = [
    item('item.started', { ...run, status: 'in_progress' }),
    item('item.completed', { ...run, status: 'completed', exit_code: 0 }),
    item('item.completed', { ...run, status: 'failed', exit_code: 1, aggregated_output: 'x: not found' }),
    item('item.completed', { ...run, status: 'failed', exit_code: 1, aggregated_output: '' }),
    item('item.completed', { ...run, status: 'declined', exit_code: -1 }),
  ]
  const told = (lines: string[], parse: ReturnType<typeof codexEvents>) =>
    lines.map(parse).flatMap((event) => {
      // A line may give no event, but an event of another kind than steps fails the test here, as
      // the filter below would hide it.
      expect(event?.kind ?? 'steps').toBe('steps')
      // A step without a `fault` has gone well.
      return event?.kind === 'steps'
        ? event.steps.map(({ detail, fault = 'done' }) => `${detail} ${fault}`)
        : []
    })
  expect(told(claude, claudeEvents())).toEqual(['b not run', 'a done', 'c done', 'd failed', 'e not run'])
  expect(told(codex, codexEvents())).toEqual(['x done', 'x failed', 'x done', 'x not run'])
})

test('an agent whose changes have all failed says so at the end', () => {
  // Returns a new parser followed by the lines for it. The index serves as the id that links each
  // call to its result.
  const claude = (...areErrors: boolean[]) => [
    claudeEvents(),
    ...areErrors.flatMap((is_error, id) => [
      calls({ ...call('Edit', { path: 'a.ts' }), id: `${id}` }),
      JSON.stringify({
        type: 'user',
        message: { content: [{ type: 'tool_result', tool_use_id: `${id}`, is_error }] },
      }),
    ]),
    '{"type":"result","result":"Hm"}',
  ]
  const codex = (...statuses: string[]) => [
    codexEvents(),
    ...statuses.map((status) => item('item.completed', { type: 'file_change', changes: [], status })),
    '{"type":"turn.completed"}',
  ]
  const runs = [
    claude(true, true),
    claude(true, false),
    claude(),
    codex('failed'),
    codex('failed', 'completed'),
  ]
  // The parser reads all lines, but only the last event counts: the result has to sum up what came
  // before it.
  const ends = runs.map(([parse, ...lines]) => {
    const event = lines.map((line) => (parse as ReturnType<typeof codexEvents>)(line as string)).at(-1)
    // This is false if the run doesn't end with a result, so an expected `undefined` also proves
    // that there was one.
    return event?.kind === 'result' && event.result.madeNoChange
  })
  // One change that worked is enough to leave the mark out, and so is a run that tried none.
  expect(ends).toEqual([true, undefined, undefined, true, undefined])
})

// Seconds become milliseconds. In the second row the used-up week counts and not the 5 beside it,
// which gives 9000. Null means that the limit is reached but its end is unknown, and `undefined`
// stands for no event.
test.each([
  [limit({ status: 'rejected', resetsAt: 1793211000 }), 1793211000000],
  [limit({ status: 'rejected', resetsAt: 5, ...full }), 9000],
  [limit({ status: 'rejected' }), null],
  // The user pays for more than the limit allows.
  [limit({ status: 'rejected', resetsAt: 5, isUsingOverage: true }), undefined],
  [limit({ status: 'allowed', ...full }), undefined],
  [limit({ status: 'allowed_warning', ...full }), undefined],
  ['{"type":"rate_limit_event"}', undefined],
])('a reached usage limit is recognized, with the time when it ends (case %#)', (line, resetsAt) => {
  expect(parseClaudeStreamLine(line)).toEqual(resetsAt === undefined ? null : { kind: 'quota', resetsAt })
})

// The text of an error comes from `errors` if there are any, or else names the subtype.
test.each([
  ['{"type":"result","subtype":"success","is_error":false,"result":" Found it. "}', { text: 'Found it.' }],
  [
    '{"type":"result","subtype":"error_max_turns","is_error":true,"result":""}',
    { text: '', error: 'Claude Code reported an error (error_max_turns).' },
  ],
  [
    '{"type":"result","subtype":"error_during_execution","is_error":true,"errors":["The sign-in has ended."]}',
    { text: '', error: 'The sign-in has ended.' },
  ],
  // An event of an older version has no type.
  ['{"result":"pong","is_error":false,"duration_api_ms":12}', { text: 'pong' }],
])('the answer in an event of Claude Code is read (case %#)', (line, result) => {
  expect(parseClaudeStreamLine(line)).toEqual({ kind: 'result', result })
})

test('the text of an error of Claude Code is not taken for an answer', () => {
  const words = 'API Error: 400 version 2.1.251 or newer is required'
  expect(claudeResult(JSON.stringify({ is_error: true, result: words }))).toEqual({ text: '', error: words })
  // Here output that isn't JSON is the answer itself, whereas `parseClaudeStreamLine` ignores such
  // a line.
  expect(claudeResult('plain words')).toEqual({ text: 'plain words' })
})

/**
 * Tests further up use this too. That works because their bodies run only after the whole file has
 * loaded.
 */
const item = (type: string, fields: object) => JSON.stringify({ type, item: fields })
const command = { type: 'command_execution', command: "/bin/bash -lc 'npm test'" }

test('the steps of Codex and its last message are read from its events', () => {
  // `turn.completed` carries no text, so the parser has to remember the last message for the
  // result.
  const parse = codexEvents()
  const events = [
    '{"type":"thread.started","thread_id":"1"}',
    item('item.completed', { type: 'agent_message', text: 'I’ll look at the tests.' }),
    item('item.started', command),
    item('item.completed', command),
    item('item.completed', { type: 'file_change', changes: [{ path: '/app/a.ts', kind: 'update' }] }),
    item('item.completed', { type: 'mcp_tool_call', server: 'ombrel', tool: 'wiki__search' }),
    // Codex tries again after this error.
    '{"type":"error","message":"Reconnecting... 1/5"}',
    item('item.completed', { type: 'agent_message', text: 'They pass.' }),
    '{"type":"turn.completed","usage":{}}',
  ].map(parse)
  // Nine events give six: the start of the thread, the start of the command and the passing error
  // are dropped. The shell around "npm test" is removed, and a tool of a server gets the same form
  // of name as in Claude Code.
  expect(events.filter(Boolean)).toEqual([
    { kind: 'text', text: 'I’ll look at the tests.\n' },
    { kind: 'steps', steps: [{ tool: 'Bash', detail: 'npm test' }] },
    { kind: 'steps', steps: [{ tool: 'Edit', detail: '/app/a.ts' }] },
    { kind: 'steps', steps: [{ tool: 'mcp__ombrel__wiki__search', detail: '' }] },
    { kind: 'text', text: 'They pass.\n' },
    { kind: 'result', result: { text: 'They pass.' } },
  ])
  const message = 'You’ve hit your usage limit.'
  const result = { text: '', error: message }
  // The same parser still knows "They pass.", but a failed turn must not return it as the answer.
  expect(parse(JSON.stringify({ type: 'turn.failed', error: { message } }))).toEqual({
    kind: 'result',
    result,
  })
})

// The envelope may be wrapped in an event. Denied actions are listed as "action:name" without the
// missing half, and an empty entry is skipped. Text that comes with the status ERROR is the reason
// and not an answer.
test.each([
  [{ status: 'SUCCESS', response: ' Done. ' }, { text: 'Done.' }],
  [{ event: 'result', result: { status: 'SUCCESS', response: 'Done.' } }, { text: 'Done.' }],
  [
    { response: '', denied_actions: [{ action: 'command', display_name: 'RunCommand' }, {}] },
    { text: '', error: 'antigravity denied actions: command:RunCommand', wanted: 'command' },
  ],
  [
    { denied_actions: [{ action: 'edit' }, { display_name: 'Browser' }] },
    { text: '', error: 'antigravity denied actions: edit, :Browser', wanted: 'other' },
  ],
  [
    { status: 'ERROR', response: 'Quota exceeded.' },
    { text: '', error: 'Quota exceeded.' },
  ],
  [{ status: 'FAILED' }, { text: '', error: 'Antigravity reported FAILED.' }],
])('the answer of Antigravity is read, or the reason why there is none (case %#)', (envelope, result) => {
  // The line in front shows that the JSON is found even after other output.
  expect(antigravityResult(`Starting…\n${JSON.stringify(envelope)}`)).toEqual(result)
})

test('output of Antigravity that isn’t JSON is the answer', () => {
  expect(antigravityResult('plain words')).toEqual({ text: 'plain words' })
})
