// The set-up of Google Workspace, as the core and the page see it.

import type { GoogleSetupSnapshot, GoogleStatus } from './contract/google.ts'
import type { Texts } from './interface-language.ts'

/** The chat messages with which the set-up begins, is left and ends. In their place, the user reads a sentence. */
const COMMANDS = {
  '/setup google': { en: 'Set up Google Workspace', zh: '帮我设置 Google Workspace' },
  '/setup stop': { en: 'Stop the Google setup', zh: '先不设置 Google 了' },
  '/setup done': {
    en: "Google is connected — show me today's calendar",
    zh: 'Google 连好了，看看今天的日程',
  },
} satisfies Record<string, Texts>

export type GoogleCommand = keyof typeof COMMANDS

export function googleCommand(message: string): GoogleCommand | null {
  const typed = message.trim().toLowerCase()
  return Object.hasOwn(COMMANDS, typed) ? (typed as GoogleCommand) : null
}

export function wordsOfCommand(command: GoogleCommand): Texts {
  return COMMANDS[command]
}

/**
 * Whether the user has signed in in the way that they have chosen. The earlier sign-in may still work after they have switched to
 * another Google project, a new one isn't complete as long as Ombrel waits for it, and an expired one has to be renewed.
 */
export function isSignedIn({ status, login }: Pick<GoogleSetupSnapshot, 'status' | 'login'>): boolean {
  return status.signedIn && !status.expired && !status.switchPending && login.state !== 'waiting'
}

/** Whether each of the chosen services was checked with the present sign-in, and works. */
export function allServicesWork(setup: GoogleSetupSnapshot): boolean {
  return isSignedIn(setup) && setup.services.every((service) => setup.checks?.[service]?.state === 'ok')
}

/** Whether the former sign-in goes on working until the user has signed in in the way that they have chosen since. */
export function formerSignInWorks({ switchPending, signedIn, expired }: GoogleStatus): boolean {
  return switchPending && signedIn && !expired
}
