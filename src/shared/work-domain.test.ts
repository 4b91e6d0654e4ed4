/*
 * Checks that an address yields the lower-cased domain after its last @, or null for public mail
 * domains and missing addresses.
 */
import { expect, test } from 'vitest'
import { workDomainOf } from './work-domain.ts'

test.each([
  ['maya@Northpine.example', 'northpine.example'],
  ['"a@b"@mail.gmail.com', 'mail.gmail.com'],
  ['maya@GMAIL.com', null],
  ['ann@163.com', null],
  ['ann@gmx.com', null],
  ['maya', null],
  [undefined, null],
])('the company behind the address %s is %s', (email, domain) => {
  expect(workDomainOf(email)).toBe(domain)
})
