import type { SettingsRequests, TeamResult, UiLanguage } from '../../../shared/contract/settings.ts'
import { flag, number, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { openConnect } from '../../account/connect-flow.ts'
import { deleteAccount } from '../../account/delete-account.ts'
import { login, logout } from '../../account/sign-in.ts'
import { ensureSyncKey, syncKeyStatus } from '../../account/sync-key.ts'
import {
  createTeam,
  getTeam,
  inviteToTeam,
  joinTeam,
  leaveTeam,
  peekTeam,
  removeMember,
  revokeInvite,
  setMemberRole,
  teamMembers,
  updateTeam,
} from '../../account/team.ts'
import { getAssistantSettings, setAssistantSettings } from '../../assistant/assistant-settings.ts'
import { applyDictationSettings } from '../../dictation/dictation.ts'
import { openSitePage } from '../../foundation/network/links.ts'
import {
  getDictationSettings,
  getErrorReports,
  getRecordingConsentSettings,
  getUiLanguage,
  getWhoIsSpeakingSettings,
  resolveUiLanguage,
  setDefaultLanguage,
  setErrorReports,
  setMeetingLanguagePromptSkipped,
  setRecordingConsentSettings,
  setUiLanguage,
  setWhoIsSpeakingSettings,
  takeAccountSwitchNotice,
} from '../../foundation/settings.ts'
import { getSettings } from '../../foundation/settings-file.ts'
import { dropQueuedReports } from '../../gateway/error-reports.ts'
import { getUsage } from '../../gateway/gateway.ts'
import { applyScreenReading } from '../../recording/screen/screen-reader.ts'
import { sendToMainWindowQuiet } from '../../windows/main-window.ts'
import { pushToAll } from '../../windows/push.ts'
import type { HandlersOf } from './handlers.ts'

export const settingsHandlers: HandlersOf<SettingsRequests> = {
  'settings:get': getSettings,
  'settings:setDefaultLanguage': (language) => setDefaultLanguage(text(language)),
  'settings:setMeetingLanguagePromptSkipped': (skip) => setMeetingLanguagePromptSkipped(flag(skip)),
  'settings:getDictation': getDictationSettings,
  'settings:setDictation': (patch) => applyDictationSettings(record(patch)),
  'settings:getUiLanguage': uiLanguage,
  'settings:setUiLanguage': (language) => {
    setUiLanguage(text(language))
    return uiLanguage()
  },
  'settings:getAssistant': getAssistantSettings,
  'settings:setAssistant': (patch) => {
    const settings = setAssistantSettings(record(patch))
    if ('avatar' in record(patch)) pushToAll('avatar:changed')
    return settings
  },
  'settings:getWhoIsSpeaking': getWhoIsSpeakingSettings,
  'settings:setWhoIsSpeaking': (patch) => setWhoIsSpeakingSettings(record(patch)),
  'settings:getRecordingConsent': getRecordingConsentSettings,
  'settings:setRecordingConsent': (patch) => {
    const settings = setRecordingConsentSettings(record(patch))
    if ('readScreen' in record(patch)) void applyScreenReading(settings.readScreen)
    return settings
  },

  'data:getErrorReports': getErrorReports,
  'data:setErrorReports': async (on) => {
    setErrorReports(flag(on))
    if (!flag(on)) await dropQueuedReports()
  },

  'gateway:usage': getUsage,
  'gateway:openWeb': (pathOrUrl) => openSitePage(text(pathOrUrl)),
  'gateway:connect': (appId) => openConnect(text(appId)),

  'account:login': login,
  'account:logout': logout,
  'account:delete': deleteAccount,
  'account:syncKeyStatus': async () => {
    await ensureSyncKey().catch(() => null)
    return syncKeyStatus()
  },
  'account:takeSwitchNotice': takeAccountSwitchNotice,

  'team:get': getTeam,
  'team:create': (input) => {
    const { name, autoJoinDomain } = record(input)
    return createTeam(text(name), text(autoJoinDomain) || undefined)
  },
  'team:join': async (linkOrToken) => tellTeamChanged(await joinTeam(onlyText(linkOrToken) ?? '')),
  'team:peek': (linkOrToken) => peekTeam(onlyText(linkOrToken) ?? ''),
  'team:revokeInvite': (id) => revokeInvite(text(id)),
  'team:members': (input) => teamMembers(text(record(input).q), number(record(input).offset)),
  'team:update': (patch) => updateTeam(record(patch)),
  'team:invite': (emails) => inviteToTeam(texts(emails)),
  'team:setRole': (input) => setMemberRole(text(record(input).userId), text(record(input).role)),
  'team:remove': (userId) => removeMember(text(userId)),
  'team:leave': async () => tellTeamChanged(await leaveTeam()),
}

function uiLanguage(): UiLanguage {
  return { setting: getUiLanguage(), effective: resolveUiLanguage() }
}

/** Makes the main window read the team and the account again, without bringing it forward. */
function tellTeamChanged<T>(result: TeamResult<T>): TeamResult<T> {
  if (result.ok) sendToMainWindowQuiet('connections-changed')
  return result
}
