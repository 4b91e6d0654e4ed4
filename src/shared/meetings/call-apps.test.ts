/*
 * Checks where links lead: first which call service a link's host belongs to, then which original
 * is left once the wrappers of mail filters are taken off.
 */
import { expect, test } from 'vitest'
import { withoutMailFilters } from '../link-hosts.ts'
import { callService } from './call-apps.ts'

test.each([
  ['https://us02web.ZOOM.us/j/1?pwd=x', 'Zoom'],
  ['https://teams.live.com/meet/1', 'Teams'],
  ['https://evil.example/?u=meet.google.com/abc', null],
  ['https://zoom.us.evil.example/j/1', null],
  ['https://zoom.us@evil.example/j/1', null],
  ['https://notzoom.us/j/1', null],
  ['zoom.us', null],
])('the call behind the link %s is with %s', (link, service) => expect(callService(link)).toBe(service))

const ZOOM = 'https://us02web.zoom.us/j/1?pwd=x'
/**
 * The escapes `%3a` and `%40` must survive the unwrapping, since the results are compared as exact
 * text.
 */
const TEAMS = 'https://teams.microsoft.com/l/meetup-join/19%3ameeting_a%40thread.v2/0'

// `Kyss` is Base64 for `++,`, so `**A` takes the two plus signs and the later `*` the comma. `-zz`
// becomes `%zz`, which can't be decoded, so that link comes back unchanged.
test.each([
  [
    `https://nam02.safelinks.protection.outlook.com/?url=${encodeURIComponent(ZOOM)}&data=05%7C&reserved=0`,
    ZOOM,
  ],
  [`https://www.google.com/url?q=${encodeURIComponent(ZOOM)}&sa=D&usg=AOv`, ZOOM],
  ['https://urldefense.proofpoint.com/v2/url?u=https-3A__us02web.zoom.us_j_1-3Fpwd-3Dx&d=DwM&c=e', ZOOM],
  [
    'https://urldefense.com/v3/__https:/us02web.zoom.us/j/1?pwd=x__;!!Abc!d-E$',
    'https:/us02web.zoom.us/j/1?pwd=x',
  ],
  [
    'https://urldefense.com/v3/__https://teams.microsoft.com/l/meetup-join/19*3ameeting_a*40thread.v2/0__;JSU!!Abc!d$',
    TEAMS,
  ],
  ['https://urldefense.com/v3/__https://a.example/**Ab*c__;Kyss!!Abc!d$', 'https://a.example/++b,c'],
  [`https://www.google.com/url?q=https://eur01.safelinks.protection.outlook.com/?url=${ZOOM}`, ZOOM],
  [`https://evil.example/url?q=${ZOOM}`, `https://evil.example/url?q=${ZOOM}`],
  ['https://urldefense.proofpoint.com/v2/url?u=-zz', 'https://urldefense.proofpoint.com/v2/url?u=-zz'],
  ['https://www.google.com/search?q=zoom', 'https://www.google.com/search?q=zoom'],
])('without mail filters, the link %s is %s', (link, original) =>
  expect(withoutMailFilters(link)).toBe(original),
)
