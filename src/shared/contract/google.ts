// Google Workspace.

import type { GoogleService } from '../google-services.ts'
import type { InterfaceLanguage } from '../interface-language.ts'
import type { ChipAnswer } from './bot-chat.ts'

export interface GoogleStatus {
  /** Whether Ombrel has found the program with which it reaches Google. */
  engine: boolean
  /** Whether the sign-in can begin. Until then, the user's own Google project lacks its client. */
  clientReady: boolean
  /** Whose Google project Ombrel signs in with. Gmail needs the user's own. */
  clientSource: 'bundled' | 'own' | 'none'
  /** Whether this build can sign in with Ombrel's own Google project. */
  bundledAvailable: boolean
  signedIn: boolean
  /**
   * The user has switched between Ombrel's Google project and their own, but hasn't signed in with the new one yet.
   * Until then, the earlier sign-in goes on working, and `signedIn` is about that one.
   */
  switchPending: boolean
  email?: string
  services: GoogleService[]
  /** Those of the services that Google has refused when they were last checked. */
  refused: GoogleService[]
  /** The time of the last sign-in, in ISO 8601. */
  connectedAt?: string
  login: GoogleSignIn['state']
  /** Google no longer accepts the sign-in. */
  expired: boolean
}

/** The sign-in in the browser, which can take minutes. */
export interface GoogleSignIn {
  state: 'idle' | 'waiting' | 'done' | 'failed'
  /** Why it has failed, in words for the user. */
  error?: string
  /** It has failed until the user enters themselves among the people who may test their project. */
  needsTesters?: boolean
  /** It has failed until the user imports another client. */
  needsClient?: boolean
  /** The account of a sign-in that is done. */
  email?: string
  /** Google's page, while the sign-in waits for the user. */
  authUrl?: string
}

/** What came of reading something from one of the services. */
export interface GoogleServiceCheck {
  state: 'ok' | 'api-off' | 'expired' | 'no-scope' | 'not-signed-in' | 'unreachable' | 'error'
  /** The account, if the answer has named it. */
  email?: string
  /** For "api-off": Google's page that turns the service on. */
  enableUrl?: string
}

export type GoogleChecks = Partial<Record<GoogleService, GoogleServiceCheck>>

/** Google's pages that the user has to visit for a project of their own. */
export type GoogleSetupPage = 'project' | 'consent' | 'branding' | 'publish' | 'client' | 'testers'

/** Everything that the panel in the chat shows of the set-up. */
export interface GoogleSetupSnapshot {
  /** Whether the user is setting up Google Workspace. */
  active: boolean
  lang: InterfaceLanguage
  email?: string
  services: GoogleService[]
  /** The steps that the user has marked as done, and the pages that were opened. */
  progress: { project: boolean; consent: boolean; opened: GoogleSetupPage[] }
  status: GoogleStatus
  login: GoogleSignIn
  /** Whether Ombrel waits for the client in the folder for downloads. */
  watching: boolean
  /** Ombrel's web site, which Google wants to know. */
  site: string
  /** The last checks of this sign-in, since Ombrel was started. */
  checks?: GoogleChecks
}

/** What came of reading the file with the client that the user has created. */
export type ClientImport =
  | {
      ok: true
      /** The beginning of the client's id. */
      clientIdTail: string
    }
  | { ok: false; error: string }

export interface GoogleRequests {
  /** Carries out a chip that does something: the name and the argument stand in the chip's brackets. */
  'google:action': (action: string, argument?: string) => ChipAnswer
  'google:status': () => GoogleStatus
  /** Like the status, after asking Google whether the sign-in still works. */
  'google:health': () => GoogleStatus
  /** Asks Google whether these services can be used; all of them if the list is empty. */
  'google:verify': (services: GoogleService[]) => GoogleChecks
  /** Lets the user choose the file with the client that they have created. */
  'google:pickClientSecret': () => ClientImport | { ok: false; cancelled: true }
  /** Signs out of Google. With `wipe`, the user's own Google project is forgotten too. */
  'google:disconnect': (wipe: boolean) => void
  'google:setupSnapshot': () => GoogleSetupSnapshot
  'google:setupEmail': (email: string) => void
  'google:setupServices': (services: GoogleService[]) => void
  'google:proxy': () => string
  'google:setProxy': (proxy: string) => void
}

export interface GoogleEvents {
  /** Pushed when the user begins to set up Google Workspace, when they have finished or leave it, and when a step is done. */
  'google:setupChanged': []
}
