// All settings, with a function for each that reads what is stored and returns the default when that is missing or makes
// no sense.

import { clamp } from '../../shared/clamp.ts'
import type { CalendarSource } from '../../shared/contract/calendar.ts'
import type { HeartbeatSettings } from '../../shared/contract/heartbeat.ts'
import type { AssistantSettings, UiLanguage } from '../../shared/contract/settings.ts'
import {
  ASSISTANT_DEFAULTS,
  DICTATION_DEFAULTS,
  RECORDING_CONSENT_DEFAULTS,
  WHO_IS_SPEAKING_DEFAULTS,
} from '../../shared/defaults.ts'
import { isInterfaceLanguage } from '../../shared/interface-language.ts'
import { isLinkedCalendar } from '../../shared/linked-calendars.ts'
import { isRecord, knownFields, onlyText, record, text, texts } from '../../shared/untrusted.ts'

type Table = Record<string, (stored: unknown) => unknown>

/** Accepts only values of the default's type. In a group of settings, each field has its own default. */
function withDefault<Value>(usual: Value): (stored: unknown) => Value {
  return (stored) => {
    if (isRecord(usual)) return { ...usual, ...knownFields(usual, stored) }
    return typeof stored === typeof usual ? (stored as Value) : usual
  }
}

const HEARTBEAT_DEFAULTS: HeartbeatSettings & { approvals: boolean } = {
  enabled: true,
  intervalMin: 30,
  quietStart: 23,
  quietEnd: 8,
  followUps: 'off',
  followUpsMail: true,
  /** Whether the assistant may prepare actions for the user to approve later. No screen has this setting. */
  approvals: true,
}

/** Meetings, the wiki and document conversion need these skills, so they are never disabled. */
const CORE_SKILLS = new Set(['note-taker', 'wiki', 'markitdown'])

/** What describes a person, or what they have agreed to. It must not apply to the next account. */
export const OF_PERSON = {
  consentNotice: withDefault(RECORDING_CONSENT_DEFAULTS.consentNotice),
  consentEveryTime: withDefault(RECORDING_CONSENT_DEFAULTS.consentEveryTime),
  consentAcknowledged: withDefault(RECORDING_CONSENT_DEFAULTS.consentAcknowledged),
  calendar: (stored): { source: CalendarSource; googleCalendars: string[] } => {
    const { source, googleCalendars } = record(stored)
    return { source: isLinkedCalendar(source) ? source : 'off', googleCalendars: texts(googleCalendars) }
  },
  /** The wiki for new pages from captures. It may be gone by now, so ask `captureWiki` (knowledge/wikis.ts). */
  knowledgeWiki: (stored) => text(stored).trim(),
  shareSenderName: (stored) => text(stored).trim(),
  /** The name under which pages keep this account's texts in the browser's storage. */
  pageStorage: onlyText,
} satisfies Table

/** The fields that belong to the person in groups that otherwise belong to the machine. */
export const FIELDS_OF_PERSON: Record<string, string[]> = {
  whoIsSpeaking: ['selfName'],
  heartbeat: ['followUps', 'followUpsMail'],
  assistant: ['personaTone', 'addressAs', 'personaNotes', 'avatar'],
}

/** What somebody has switched off here for their privacy stays off while it isn't known who wants it on. */
export const PRIVACY = {
  readScreen: true,
  autoDetect: true,
  errorReports: true,
  dictation: { journal: true },
  whoIsSpeaking: { enabled: true },
}

/** What holds for whoever uses this machine, also after a log-out. */
export const OF_MACHINE = {
  uiLanguage: (stored): UiLanguage['setting'] => (isInterfaceLanguage(stored) ? stored : 'auto'),
  /** The language that meetings are usually held in; null until the user has chosen one. */
  defaultLanguage: (stored) => (typeof stored === 'string' && stored.trim() ? stored : null),
  meetingLanguagePromptSkipped: withDefault(false),
  readScreen: withDefault(RECORDING_CONSENT_DEFAULTS.readScreen),
  autoDetect: withDefault(RECORDING_CONSENT_DEFAULTS.autoDetect),
  calendarNudge: withDefault(RECORDING_CONSENT_DEFAULTS.calendarNudge),
  dictation: withDefault(DICTATION_DEFAULTS),
  whoIsSpeaking: (stored) => {
    const settings = withDefault(WHO_IS_SPEAKING_DEFAULTS)(stored)
    return { ...settings, selfName: settings.selfName.trim() }
  },
  /** Whether Ombrel offers to send the notes of a meeting to the people who were invited. */
  notesOffer: withDefault(true),
  heartbeat: (stored) => {
    const settings = withDefault(HEARTBEAT_DEFAULTS)(stored)
    const followUps = ['shadow', 'live'].includes(settings.followUps) ? settings.followUps : 'off'
    const { followUpsMail } = record(stored)
    return {
      ...settings,
      intervalMin: clamp(settings.intervalMin, 15, 240),
      followUps,
      // Whoever has switched follow-ups on in an earlier version wasn't told that this includes their mail.
      followUpsMail: typeof followUpsMail === 'boolean' ? followUpsMail : followUps === 'off',
    }
  },
  /**
   * Only a part of them, and in earlier versions all: ask `getAssistantSettings`
   * (assistant/persona/assistant-settings.ts).
   */
  assistant: (stored): Partial<AssistantSettings> => knownFields(ASSISTANT_DEFAULTS, stored),
  disabledSkills: (stored) => texts(stored).filter((id) => !CORE_SKILLS.has(id)),
  errorReports: withDefault(true),
  google: (stored) => {
    const { proxy, setup } = record(stored)
    return { proxy: text(proxy).trim(), setup: record(setup) }
  },
  semanticSearch: withDefault({ enabled: true }),
  /** The AI applications that Ombrel doesn't connect by itself: it has done so once, or the user has left them out. */
  autoWiredAgents: texts,
  /** The AI applications that the user has disconnected. Ombrel must not connect them again by itself. */
  disconnectedAgents: texts,
  onboarded: withDefault(false),
  /** The name of the application whose permissions for recording were last checked. */
  permissionsIdentity: onlyText,
  /** The version of Ombrel that Spotlight was last asked to index. */
  spotlightIndexedVersion: onlyText,
  /** Earlier versions recorded these two for all accounts at once. */
  defaultRoutinesSeeded: withDefault(false),
  secretaryRoutinesSeeded: withDefault(false),
  /**
   * When the first version ran here that lets the user pick which action items become to-dos. For older meetings of all
   * accounts, the old rule still holds.
   */
  actionPickSince: withDefault(0),
  /** A message that is stored before the restart for a change of account, and shown after it. */
  accountSwitchNotice: text,
  /** Whether the user knows of the work that was done while nobody was signed in, and belongs to no account. */
  unclaimedWorkTold: withDefault(false),
  /** The account that got the shared settings when accounts first got settings of their own. */
  heir: text,
} satisfies Table
