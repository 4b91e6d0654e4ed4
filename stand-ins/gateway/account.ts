import { createHash } from 'node:crypto'
import { keyId } from '../../src/main/account/sync-envelope.ts'
import { json, type Reply, type Request, type Routes } from '../serving.ts'
import { type Account, accountFor, issueToken, readToken } from '../tokens.ts'
import type { HostedMemory } from './state.ts'

const YEAR_MS = 365 * 24 * 3_600_000

/** Wraps the answer to a request so that only a signed-in user gets it. */
export function signedIn(
  answer: (account: Account, request: Request, ...parts: string[]) => Reply | Promise<Reply>,
): (request: Request, ...parts: string[]) => Reply | Promise<Reply> {
  return (request, ...parts) => {
    const account = readToken((request.headers.authorization ?? '').replace(/^Bearer /, ''))
    if (!account || account.expiresAt < Date.now()) {
      return json({ error: 'unauthorized', message: 'Sign in first.' }, 401)
    }
    return answer(account, request, ...parts)
  }
}

/** The key with which the files are encrypted that the user's machines exchange. */
export function syncKeyOf({ userId }: Account): Buffer {
  return createHash('sha256').update(`sync key of ${userId}`).digest()
}

function usageOf({ state }: HostedMemory, { userId }: Account) {
  const month = new Date().toISOString().slice(0, 7)
  const used = state.usage[userId]
  return used?.month === month ? used : { month, seconds: 0, meetings: 0 }
}

/** Adds a meeting that was transcribed for the user to what they have used this month. */
export function countMeeting(memory: HostedMemory, account: Account, seconds: number): void {
  const used = usageOf(memory, account)
  memory.state.usage[account.userId] = {
    ...used,
    seconds: used.seconds + seconds,
    meetings: used.meetings + 1,
  }
  memory.save()
}

export function accountRoutes(memory: HostedMemory): Routes {
  const { state, save } = memory

  function remember({ name, email }: Account) {
    state.user = { name, email }
    save()
  }

  return {
    'GET /health': () => json({ ok: true }),

    'POST /auth/sign-in': ({ fields }) => {
      const { name, email } = fields
      if (typeof name !== 'string' || !name.trim()) return json({ message: 'Tell us your name.' }, 400)
      if (typeof email !== 'string' || !/^[^\s@]+@[^\s@]+$/.test(email.trim())) {
        return json({ message: 'That is no e-mail address.' }, 400)
      }
      const account = accountFor(name, email)
      // The pages on which developers act as other people sign in here, too.
      if (fields.isForOmbrel) remember(account)
      return json(session(account))
    },
    'POST /auth/refresh': ({ fields }) => {
      const account = readToken(String(fields.refresh_token ?? ''))
      if (!account || account.expiresAt < Date.now()) return json({ message: 'The session has ended.' }, 401)
      remember(account)
      return json(session(account))
    },

    'GET /v1/usage': signedIn((account) => {
      const { seconds, meetings } = usageOf(memory, account)
      return json({
        providers: {
          deepgram: { used: seconds, limit: null, unit: 'seconds' },
          'ombrel-note': { used: meetings, limit: null, unit: 'meetings' },
        },
      })
    }),
    // The stand-in for the local service reports what it has transcribed. The real hosted transcription counts this itself.
    'POST /v1/transcribed': signedIn((account, { fields }) => {
      countMeeting(memory, account, Math.max(0, Number(fields.seconds) || 0))
      return json({ ok: true })
    }),

    'GET /v1/sync/key': signedIn((account) => {
      const key = syncKeyOf(account)
      return json({ key_b64: key.toString('base64'), kid: keyId(key) })
    }),
    'POST /v1/errors/report': signedIn(() => json({ ok: true })),
    'DELETE /v1/account': signedIn((account) => {
      if (state.user?.email === account.email) state.user = null
      delete state.connections[account.userId]
      delete state.usage[account.userId]
      delete state.mailbox[account.userId]
      delete state.phoneItems[account.userId]
      for (const team of state.teams) {
        team.members = team.members.filter((member) => member.user_id !== account.userId)
      }
      state.teams = state.teams.filter((team) => team.members.length > 0)
      state.shares = state.shares.filter((share) => share.owner !== account.email)
      save()
      return json({ ok: true })
    }),
  }
}

function session(account: Account) {
  return { token: issueToken(account), refresh_token: issueToken(account, YEAR_MS) }
}
