// The user's team.

export type TeamResult<T = Record<string, unknown>> =
  { ok: true; value: T } | { ok: false; error: string; code?: string }

export interface TeamView {
  team?: { name: string; members_count?: number; auto_join_domain?: string | null } | null
  me?: { role: string } | null
  members?: TeamMember[]
  members_more?: boolean
  pending?: PendingInvite[]
  invite_url?: string | null
  auto_join?: { name: string; admins?: string[] }
}

export interface PendingInvite {
  id: string
  email: string
  expires_at?: string
}

export interface TeamMember {
  user_id: string
  email: string
  role: string
  joined_at?: string
}

export interface TeamMembersPage {
  items: TeamMember[]
  total: number
  more: boolean
}

/** The team that an invitation is for. */
export interface TeamOffer {
  team?: { name: string; members_count?: number }
  /** The role that the user would have in the team. */
  role?: string
}

export interface SentInvites {
  sent?: string[]
  failed?: { email: string; reason: string }[]
}

export interface TeamRequests {
  'team:get': () => TeamResult<TeamView>
  'team:create': (input: { name: string; autoJoinDomain?: string }) => TeamResult<TeamView>
  'team:join': (linkOrToken: string) => TeamResult<TeamOffer>
  'team:peek': (linkOrToken: string) => TeamResult<TeamOffer>
  'team:revokeInvite': (id: string) => TeamResult
  'team:members': (input: { q: string; offset: number }) => TeamResult<TeamMembersPage>
  'team:update': (patch: Record<string, unknown>) => TeamResult<TeamView>
  'team:invite': (emails: string[]) => TeamResult<SentInvites>
  'team:setRole': (input: { userId: string; role: string }) => TeamResult
  'team:remove': (userId: string) => TeamResult
  'team:leave': () => TeamResult
}

export interface TeamEvents {
  'team:join-link': [token: string]
}
