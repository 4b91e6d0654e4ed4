import { expect, test } from 'vitest'
import { objectIn, parseToolArgs } from './reply-json.ts'

const args = { text: 'Call Lena,\n\tthen ["Ben",]', at: [1, 2] }
const json = JSON.stringify(args)

test.each([
  ['as its text', json],
  ['itself', args],
  ['in a fence', `\`\`\`json\n${json}\n\`\`\``],
  ['among words', `Here you go: ${json} done`],
  ['encoded twice', JSON.stringify(json)],
  ['with a comma at its end', json.replace('2]}', '2 , ] ,\n}')],
  ['with raw line breaks', json.replace('\\n', '\r\n').replace('\\t', '\t').replace('2]}', '2,]}')],
])('the arguments of a tool call are read from an object %s', (_, sent) => {
  expect(parseToolArgs(sent)).toEqual({ ok: true, args })
})

test.each([undefined, null, '', ' ', 'null', '[]', [], {}, '{}'])(
  'a tool call with %j has no arguments',
  (sent) => {
    expect(parseToolArgs(sent)).toEqual({ ok: true, args: {} })
  },
)

test.each([
  [json.slice(0, -2), /JSON/],
  ['[1,2,3]', /^not valid JSON$/],
  ['add a note', /JSON/],
  [7, /^not valid JSON$/],
])('the arguments %j can not be read', (sent, error) => {
  expect(parseToolArgs(sent)).toEqual({ ok: false, error: expect.stringMatching(error) })
})

test.each([
  ['Here it is: {"a":1} — done.', { a: 1 }],
  ['```\n{"a":1}```', { a: 1 }],
  ['[{"a":1}]', { a: 1 }],
  ['[1,2]', null],
  ['null', null],
  ['} not json {', null],
])('the JSON object in %j is found', (text, object) => expect(objectIn(text)).toEqual(object))
