/*
 * Checks both halves of the credential form against real catalogue entries: how typed values
 * become the stored text, and which fields a tool gets. Tools are looked up here by id, whereas
 * forms and setup steps are filed under the tool's vaultProvider. The last test ties the keys of
 * the setup steps to the catalogue, so steps under a name that no key-based tool uses make it
 * fail.
 */
import { expect, test } from 'vitest'
import { TOOLS } from './catalogue.ts'
import { credentialOf, fieldsOf } from './credential-fields.ts'
import { SETUP_STEPS } from './setup-steps.ts'

/**
 * An unknown id gives undefined, which then throws as soon as the tested function destructures it.
 */
const tool = (id: string) => TOOLS.find((entry) => entry.id === id)!

test.each<[id: string, values: Record<string, string>, credential: object | string | null]>([
  ['airtable', { api_key: ' pat123 ' }, 'pat123'],
  ['airtable', { api_key: '  ' }, null],
  ['jira', { domain: 'acme', email: 'a@b.c' }, null],
  [
    'jira',
    { domain: 'acme ', email: 'a@b.c', api_token: ' "秘密" ' },
    { domain: 'acme', email: 'a@b.c', api_token: '"秘密"' },
  ],
  ['mailchimp', { api_key: 'k-us21', dc: ' ' }, { api_key: 'k-us21' }],
  ['obsidian', {}, {}],
])('%s with %j is stored as %j', (id, values, credential) => {
  const stored = credentialOf(tool(id), values)
  // A form's JSON is parsed before the comparison, so the order of its keys doesn't matter. A bare
  // key and null are compared as they are.
  expect(credential && typeof credential === 'object' ? JSON.parse(stored!) : stored).toEqual(credential)
})

test('a tool without a form has one field, which is named after what its steps lead to', () => {
  expect(fieldsOf(tool('perplexity'), true, 'en')).toMatchObject([
    { label: 'Token', placeholder: 'Paste your Perplexity token here' },
  ])
  expect(fieldsOf(tool('airtable'), false, 'en')).toMatchObject([
    { label: 'API Key', placeholder: 'Paste your Airtable API key here' },
  ])
})

test('all steps belong to a tool that asks for a key', () => {
  const withKey = TOOLS.filter((entry) => !entry.isBuiltIn && !entry.authType).map(
    (entry) => entry.vaultProvider,
  )
  // The check runs one way: a tool may lack steps, but steps may not lack a tool.
  expect(withKey).toEqual(expect.arrayContaining(Object.keys(SETUP_STEPS)))
})
