// Settings, the account and the team.

import type { InterfaceLanguage } from '../interface-language.ts'

/** The contents of the settings file. A missing key means that the default applies. */
export type DesktopSettings = Record<string, unknown>

export interface DictationSettings {
  enabled: boolean
  language: string
  fixHotkey: string
  askHotkey: string
  toggleHotkey: string
  journal: boolean
  translateTarget: string
}

export interface WhoIsSpeakingSettings {
  enabled: boolean
  /** The user's own name in meetings. */
  selfName: string
  appleReminders: boolean
}

export interface RecordingConsentSettings {
  consentNotice: boolean
  consentEveryTime: boolean
  consentAcknowledged: boolean
  readScreen: boolean
  autoDetect: boolean
  calendarNudge: boolean
}

export interface AssistantSettings {
  defaultAgent: string
  agentTeam: boolean
  quotaPolicy: string
  personaTone: string
  addressAs: string
  personaNotes: string
  avatar: string
}

export interface UiLanguage {
  setting: InterfaceLanguage | 'auto'
  effective: InterfaceLanguage
}

/** The usage as the gateway reports it. */
export interface Usage {
  providers?: Record<string, { used?: number; limit?: number; unit?: string } | undefined>
}

export interface AccountResult {
  ok: boolean
  /** The change was refused because a meeting is being recorded, or because of other work that `reason` names. */
  busy?: boolean
  /** Why the change was refused or failed, if there is more to say. */
  reason?: string
  /** A newer attempt to sign in has replaced this one. */
  cancelled?: boolean
  /** The application is about to restart with the data of another account. */
  relaunching?: boolean
}

export type SignInPhase = 'browser' | 'settling' | 'done' | 'failed'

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

export interface SettingsRequests {
  'settings:get': () => DesktopSettings
  'settings:setDefaultLanguage': (language: string) => void
  'settings:setMeetingLanguagePromptSkipped': (skip: boolean) => void
  'settings:getDictation': () => DictationSettings
  'settings:setDictation': (patch: Partial<DictationSettings>) => DictationSettings
  'settings:getUiLanguage': () => UiLanguage
  'settings:setUiLanguage': (value: string) => UiLanguage
  'settings:getAssistant': () => AssistantSettings
  'settings:setAssistant': (patch: Partial<AssistantSettings>) => AssistantSettings
  'settings:getWhoIsSpeaking': () => WhoIsSpeakingSettings
  'settings:setWhoIsSpeaking': (patch: Partial<WhoIsSpeakingSettings>) => WhoIsSpeakingSettings
  'settings:getRecordingConsent': () => RecordingConsentSettings
  'settings:setRecordingConsent': (patch: Partial<RecordingConsentSettings>) => RecordingConsentSettings
  'data:getErrorReports': () => boolean
  'data:setErrorReports': (on: boolean) => void
  'gateway:usage': () => Usage | null
  'gateway:openWeb': (pathOrUrl: string) => void
  'gateway:connect': (appId: string) => void
  'account:login': () => AccountResult
  'account:logout': () => AccountResult
  'account:delete': () => { ok: boolean; message?: string; relaunching?: true }
  'account:syncKeyStatus': () => { present: boolean; kid?: string }
  'account:takeSwitchNotice': () => string | null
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

export interface SettingsEvents {
  'account:phase': [phase: SignInPhase]
  /** A sentence about the work that must finish before the account can change. */
  'account:waits': [sentence: string]
  'avatar:changed': []
}
