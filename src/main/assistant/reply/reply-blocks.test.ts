import { expect, test } from 'vitest'
import { hasLeakedCall, splitReply, withoutLeakedCall, withoutPartLabels } from './reply-blocks.ts'

const fact = '{"items":[{"name":"wakes-early"}]}'
const facts = [{ name: 'wakes-early' }]

test.each([
  [
    'before the chips',
    `Done.\n\`\`\`memory\n${fact}\n\`\`\`\n>>> Thanks\n>>> [act_ok:1] Send it`,
    'Done.',
    ['Thanks'],
    facts,
  ],
  ['without its end', `Done.\n>>> Thanks\n\`\`\`Memory json\n${fact}`, 'Done.', ['Thanks'], facts],
  ['in one line', `Done.\n\`\`\`memory ${fact}\`\`\`\n>>> Thanks`, 'Done.', ['Thanks'], facts],
  [
    'twice',
    `\`\`\`memory\n{"items":[]}\n\`\`\`\nDone.\n\`\`\`memory\n${fact}\n\`\`\`\n\`\`\`memory\n{"items":[1]}\n\`\`\``,
    'Done.',
    [],
    facts,
  ],
  ['with two labels', `Done.\n\`\`\`json memory\n${fact}\n\`\`\``, 'Done.', [], facts],
  ['that is empty and has another label', 'Done.\n```json\n{"items":[]}\n```', 'Done.', [], []],
  ['that can not be read', 'Done.\n```memory\n{"items":[{\n```', 'Done.', [], []],
])('a block of memories %s is separated from the text', (_, content, text, chips, memories) => {
  expect(splitReply(content)).toEqual({ text, chips, memories })
})

test.each([
  ['```json\n', true],
  ['```\n', true],
  ['```json\n', false],
])('a block after %j is hidden if it holds memories: %j', (fence, isMemory) => {
  const items = [{ name: 'wakes-early', type: isMemory ? 'routine' : 'monitor', body: 'Wakes at 6' }]
  const reply = `Run this:\n\`\`\`bash\nls\n\`\`\`\n${fence}${JSON.stringify({ items })}\n\`\`\``
  const { text, memories } = splitReply(reply)
  expect([text.includes('wakes'), memories]).toEqual([!isMemory, isMemory ? items : []])
  expect(text).toContain('```bash\nls\n```')
})

test.each([
  ['Let me look.\n<｜DSML｜function_calls>…', 'Let me look.'],
  ['Let me look. | dsml | invoke', 'Let me look.'],
  ['Let me look.<tool_call>{"name":"search_wiki"}</tool_call>', 'Let me look.'],
  ['<｜tool▁calls▁begin｜>search_wiki', ''],
  ['Let me look. <｜', 'Let me look.'],
  ['Let me look.\n<|DS \n', 'Let me look.'],
])('a tool call that was written as text is cut off: %j', (reply, said) => {
  expect(hasLeakedCall(reply)).toBe(true)
  expect(withoutLeakedCall(reply)).toBe(said)
})

test('comparisons and tables are not mistaken for tool calls', () => {
  const reply = 'a < b\n\n| plan | price |\n| --- | --- |\n| DSM | 3 |'
  expect(hasLeakedCall(reply)).toBe(false)
  expect(withoutLeakedCall(reply)).toBe(reply)
})

test('labels are removed from an answer about a picture, but not from the middle of its sentences', () => {
  const reply =
    '**What it is**: a log.\n**My take:** *you* want the cause.\n  这是什么：日志\nThis is what it is: short.'
  expect(withoutPartLabels(reply)).toBe('a log.\n*you* want the cause.\n日志\nThis is what it is: short.')
})
