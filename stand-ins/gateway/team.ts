import { randomUUID } from 'node:crypto'
import { html, json, type Reply, type Request, type Routes } from '../serving.ts'
import type { Account } from '../tokens.ts'
import { signedIn } from './account.ts'
import { joinPage } from './join-page.ts'
import { leaveMail, teamInvitation } from './mails.ts'
import type { HostedMemory, Team } from './state.ts'

const PAGE = 20
const INVITE_MS = 7 * 24 * 3_600_000
const DOMAIN = /^[a-z0-9-]+(\.[a-z0-9-]+)+$/

class Refusal extends Error {
  code: string
  status: number
  constructor(code: string, status = 409, detail = '') {
    super(detail)
    this.code = code
    this.status = status
  }
}

export function teamRoutes(memory: HostedMemory): Routes {
  const { state, save } = memory
  const teamOf = (account: Account) =>
    state.teams.find((team) => team.members.some((member) => member.user_id === account.userId))

  const byDomain = (domain: string | undefined) => state.teams.find((team) => team.autoJoinDomain === domain)

  /** Finds a team by the token of its own link, or of the link in an invitation. */
  const byToken = (token: unknown) =>
    state.teams.find(
      (team) => team.inviteToken === token || team.pending.some((invite) => invite.id === token),
    )

  function own(account: Account): Team {
    const team = teamOf(account)
    if (!team) throw new Refusal('no_team')
    return team
  }

  function administered(account: Account): Team {
    const team = own(account)
    if (memberOf(team, account.userId).role !== 'admin') throw new Refusal('admin_only', 403)
    return team
  }

  function checkDomain(domain: unknown, team?: Team): string | null {
    if (domain === null || domain === undefined) return null
    if (typeof domain !== 'string' || !DOMAIN.test(domain)) throw new Refusal('bad_domain', 400)
    if ((byDomain(domain) ?? team) !== team) throw new Refusal('domain_taken')
    return domain
  }

  function view(account: Account, request: Request) {
    const team = teamOf(account)
    const open = byDomain(account.email.split('@')[1])
    if (!team) {
      const admins = open?.members.filter((member) => member.role === 'admin').map((member) => member.email)
      return {
        team: null,
        members: [],
        members_more: false,
        pending: [],
        ...(open && { auto_join: { name: open.name, admins } }),
      }
    }
    return {
      team: { name: team.name, members_count: team.members.length, auto_join_domain: team.autoJoinDomain },
      me: { role: memberOf(team, account.userId).role },
      members: team.members.slice(0, PAGE),
      members_more: team.members.length > PAGE,
      pending: team.pending,
      invite_url: joinLink(request, team.inviteToken),
    }
  }

  function join(team: Team, account: Account, role: 'admin' | 'member') {
    const joined_at = new Date().toISOString()
    team.members.push({ user_id: account.userId, email: account.email, role, joined_at })
    team.pending = team.pending.filter((invite) => invite.email !== account.email)
  }

  function leave(team: Team, userId: string) {
    const others = team.members.filter((member) => member !== memberOf(team, userId))
    if (others.length && !others.some((member) => member.role === 'admin')) throw new Refusal('last_admin')
    team.members = others
    state.teams = state.teams.filter((one) => one.members.length > 0)
  }

  /** Wraps the answer to a request: the user has to be signed in, changes are saved, and refusals get the right form. */
  function team(answer: (account: Account, request: Request, part: string) => unknown) {
    return signedIn((account, request, part = ''): Reply => {
      try {
        const value = answer(account, request, part)
        if (request.method !== 'GET') save()
        return json(value ?? { ok: true })
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        return json({ error: error.code, detail: error.message }, error.status)
      }
    })
  }

  return {
    'GET /v1/org': team((account, request) => view(account, request)),
    'POST /v1/org': team((account, { fields }) => {
      if (teamOf(account)) throw new Refusal('already_in_team')
      const autoJoinDomain = checkDomain(fields.auto_join_domain)
      const created: Team = {
        name: String(fields.name),
        inviteToken: randomUUID(),
        autoJoinDomain,
        members: [],
        pending: [],
      }
      join(created, account, 'admin')
      state.teams.push(created)
      return { team: { name: created.name } }
    }),
    'PATCH /v1/org': team((account, request) => {
      const changed = administered(account)
      const { name, rotate_link, auto_join_domain } = request.fields
      if (auto_join_domain !== undefined) changed.autoJoinDomain = checkDomain(auto_join_domain, changed)
      if (typeof name === 'string') changed.name = name
      if (rotate_link) changed.inviteToken = randomUUID()
      return view(account, request)
    }),
    'POST /v1/org/join': team((account, { fields }) => {
      const { token, dry_run } = fields
      const found = token ? byToken(token) : byDomain(account.email.split('@')[1])
      if (!found) throw new Refusal('not_found', 404, 'no such invite')
      const invite = found.pending.find(({ id }) => id === token)
      if (invite && Date.parse(invite.expires_at) < Date.now()) throw new Refusal('invite_expired', 410)
      if (teamOf(account)) throw new Refusal('already_in_team')
      if (!dry_run) {
        join(found, account, 'member')
        found.pending = found.pending.filter((one) => one !== invite)
      }
      return { team: { name: found.name, members_count: found.members.length }, role: 'member' }
    }),
    'POST /v1/org/leave': team((account) => leave(own(account), account.userId)),
    'GET /v1/org/members': team((account, { query }) => {
      const wanted = (query.get('q') ?? '').toLowerCase()
      const offset = Number(query.get('offset')) || 0
      const end = offset + (Number(query.get('limit')) || PAGE)
      const found = own(account).members.filter((member) => member.email.includes(wanted))
      return { items: found.slice(offset, end), total: found.length, more: found.length > end }
    }),
    'PATCH /v1/org/members/(.+)': team((account, { fields }, userId) => {
      const changed = administered(account)
      const member = memberOf(changed, userId)
      const admins = changed.members.filter((one) => one.role === 'admin')
      if (fields.role !== 'admin' && admins.length === 1 && admins[0] === member)
        throw new Refusal('last_admin')
      member.role = fields.role === 'admin' ? 'admin' : 'member'
    }),
    'DELETE /v1/org/members/(.+)': team((account, _request, userId) => leave(administered(account), userId)),
    'POST /v1/org/invites': team((account, request) => {
      const { fields } = request
      const inviting = administered(account)
      const sent: string[] = []
      const failed: { email: string; reason: string }[] = []
      for (const email of [fields.emails].flat().map(String)) {
        if (!/^[^\s@]+@[^\s@]+$/.test(email)) failed.push({ email, reason: 'not an e-mail address' })
        else if (inviting.members.some((one) => one.email === email))
          failed.push({ email, reason: 'already a member' })
        else sent.push(email)
      }
      const expires_at = new Date(Date.now() + INVITE_MS).toISOString()
      const others = inviting.pending.filter((invite) => !sent.includes(invite.email))
      const invites = sent.map((email) => ({ id: randomUUID(), email, expires_at }))
      for (const { id, email } of invites) {
        const sender = account.name || account.email
        leaveMail(memory, email, ...teamInvitation(inviting.name, sender, joinLink(request, id)))
      }
      inviting.pending = [...others, ...invites]
      return { sent, failed }
    }),
    'DELETE /v1/org/invites/(.+)': team((account, _request, id) => {
      const inviting = administered(account)
      const left = inviting.pending.filter((invite) => invite.id !== id)
      if (left.length === inviting.pending.length) throw new Refusal('not_found', 404, 'no such invite')
      inviting.pending = left
    }),
    'GET /join': ({ query }) => {
      const token = query.get('token')
      const found = byToken(token)
      const invite = found?.pending.find(({ id }) => id === token)
      return html(joinPage(found?.name, invite?.email), found ? 200 : 404)
    },
  }
}

const joinLink = ({ headers }: Request, token: string) => `http://${headers.host}/join?token=${token}`

function memberOf(team: Team, userId: string) {
  const member = team.members.find((one) => one.user_id === userId)
  if (!member) throw new Refusal('not_found', 404, 'not a member')
  return member
}
