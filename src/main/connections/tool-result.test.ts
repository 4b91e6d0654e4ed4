/*
 * Checks how a tool's result becomes one text with an error flag, and how secrets are masked in a
 * text, by comparing whole outputs.
 */
import { expect, test } from 'vitest'
import { withoutSecrets } from './server-secrets.ts'
import { renderToolResult } from './tool-result.ts'

test('shows texts, and names everything else', () => {
  // The bare string at the end is not a record, so it leaves no line, while the unknown type
  // "video" is still named.
  const content = [
    { type: 'text', text: 'Done.' },
    { type: 'resource', resource: { uri: 'file:///a.md', text: '# A' } },
    { type: 'resource', resource: { uri: 'file:///a.pdf', mimeType: 'application/pdf', blob: 'QUJD' } },
    { type: 'resource_link', name: 'Plan', uri: 'https://a.example/plan', description: 'The plan.' },
    { type: 'image', mimeType: 'image/png', data: 'QUJD' },
    { type: 'video' },
    'no item',
  ]
  // An item with words makes the structured content redundant, so {"a": 1} must not show up.
  expect(renderToolResult({ content, structuredContent: { a: 1 } })).toEqual({
    text: [
      'Done.',
      '[file:///a.md]\n# A',
      '[attached file file:///a.pdf (application/pdf) — its contents are not text]',
      '[link] Plan — https://a.example/plan (The plan.)',
      '[image, image/png — not shown here]',
      '[video content]',
    ].join('\n'),
    isError: false,
  })
})

// Only the boolean true counts as an error, so "yes" gives false.
test.each([
  [
    { content: [{ type: 'text', text: 'nope' }], isError: true },
    { text: 'nope', isError: true },
  ],
  [undefined, { text: '(no output)', isError: false }],
  [
    { content: 'x', isError: 'yes' },
    { text: '(no output)', isError: false },
  ],
  [
    { content: [], structuredContent: { a: 1 } },
    { text: '{\n "a": 1\n}', isError: false },
  ],
  [{ toolResult: 'old' }, { text: 'old', isError: false }],
])('renders %j', (result, rendered) => {
  expect(renderToolResult(result)).toEqual(rendered)
})

test('leaves no part of a secret in a text', () => {
  const secrets = ['Bearer abcdef123', 'abcdef', 'short']
  expect(withoutSecrets('Authorization: Bearer abcdef123', secrets)).toBe('Authorization: •••')
  // "abcdef123" is not listed itself, yet masking just "abcdef" would leave "123" behind. The
  // listed word "short" stays readable.
  expect(withoutSecrets('The token abcdef123 is short.', secrets)).toBe('The token ••• is short.')
})
