/*
 * Calls the team functions against scripted gateway answers and checks both sides: the requests
 * that go out, and the results that come back. Refusals are compared by their full sentence and
 * code, since the sentence is what the user reads. The expected texts are English, except where a
 * test switches the setting to Chinese and back.
 */
import { beforeEach, expect, test } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { changeSettings } from '../foundation/settings.ts'
import {
  createTeam,
  getTeam,
  joinTeam,
  leaveTeam,
  peekTeam,
  removeMember,
  setMemberRole,
  teamMembers,
} from './team.ts'

useFreshHome()
useLocalPrograms()
beforeEach(() => useDesktop(createDesk()))

/**
 * Leaves out requests to other routes, such as the one for the token that a gateway request needs.
 */
const teamRequests = () => requests.filter(({ route }) => route.includes('/v1/org'))

test('an invitation is accepted as a whole link or as its token alone', async () => {
  answer('POST /v1/org/join', { body: { role: 'member' } })
  // The spaces around the link are trimmed, and reading the query decodes `%20`, so "abc d" is
  // sent.
  expect(await joinTeam(' https://ombrel.app/join?token=abc%20d ')).toEqual({
    ok: true,
    value: { role: 'member' },
  })
  await peekTeam(' abc ')
  // Empty input is sent on with an empty token. Only text that is a link without a token is
  // refused here.
  await joinTeam('')
  expect(teamRequests().map(({ body }) => JSON.parse(body))).toEqual([
    { token: 'abc d' },
    { token: 'abc', dry_run: true },
    { token: '' },
  ])
  expect(await joinTeam('https://ombrel.app/join')).toEqual({
    ok: false,
    error: 'That link has no invite in it — copy the whole link from the email.',
    code: 'bad_link',
  })
  // Still three, so the link without a token was refused without asking the gateway.
  expect(teamRequests()).toHaveLength(3)
})

test('names in an address are encoded, and empty optional fields are left out', async () => {
  // Without the encoding, "&b" would start a parameter of its own. The offset is rounded down, and
  // the -3.7 below becomes 0.
  await teamMembers('a&b', 12.9)
  await teamMembers('', -3.7)
  await setMemberRole('u/1', 'admin')
  await createTeam('Pine', '')
  expect(teamRequests().map(({ route, body }) => `${route} ${body}`)).toEqual([
    'GET /v1/org/members?q=a%26b&offset=12&limit=20 ',
    'GET /v1/org/members?q=&offset=0&limit=20 ',
    'PATCH /v1/org/members/u%2F1 {"role":"admin"}',
    'POST /v1/org {"name":"Pine"}',
  ])
})

test('a refusal becomes a sentence for the user', async () => {
  // Each case has the status, the body and the expected refusal. All go through `removeMember`, so
  // the special rule for a 404 from `/join` plays no part here.
  const cases: [number, unknown, { error: string; code: string }][] = [
    [401, {}, { error: 'Sign in to Ombrel first.', code: 'unauthorized' }],
    [409, { error: 'x', message: 'The server knows best.' }, { error: 'The server knows best.', code: 'x' }],
    [403, { error: 'last_admin' }, { error: 'Make someone else an admin first.', code: 'last_admin' }],
    [
      404,
      { error: 'gone', detail: 'not a member' },
      { error: "They're no longer in the team.", code: 'gone' },
    ],
    [404, { error: 'no_team' }, { error: "You're not in a team yet.", code: 'no_team' }],
    [
      502,
      '<html>',
      {
        error: "Ombrel's server couldn't finish that just now — try again in a moment.",
        code: 'http_502',
      },
    ],
  ]
  for (const [status, body, refusal] of cases) {
    answer('DELETE /v1/org/members/u1', { status, body })
    expect(await removeMember('u1')).toEqual({ ok: false, ...refusal })
  }
  // No code or detail comes with this 404, so the path alone leads to the sentence about the
  // invitation.
  answer('POST /v1/org/join', { status: 404 })
  expect(await joinTeam('')).toMatchObject({
    error: "That link doesn't match a team — check it with whoever sent it.",
  })
  // The same 404 now reads in Chinese, because the language is resolved for each refusal.
  changeSettings({ uiLanguage: 'zh' })
  expect(await joinTeam('')).toMatchObject({ error: expect.stringContaining('没有对应的团队') })
  changeSettings({ uiLanguage: 'en' })
  // Without the local service there is no token for the request.
  answer('GET /v1/auth/jwt', { body: 'no JSON' })
  // The request never gets a response, so there is no code in the result.
  expect(await getTeam()).toEqual({
    ok: false,
    error: "Couldn't reach Ombrel's server — check your connection and try again.",
  })
})

test('an incomplete answer can confirm a change, but never means that the user has no team', async () => {
  // Leaving is a change, so the successful status is enough and the value is an empty object.
  answer('POST /v1/org/leave', { body: '' })
  expect(await leaveTeam()).toEqual({ ok: true, value: {} })
  // Cut-off JSON with a successful status. Since `getTeam` asks a question, this must end as a
  // refusal and not as an empty team view.
  answer('GET /v1/org', { body: '{"team":' })
  expect(await getTeam()).toMatchObject({ ok: false })
})
