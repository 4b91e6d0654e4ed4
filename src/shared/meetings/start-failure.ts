// Why a recording could not start, in words for the user. The original messages come from the local service, the set-up of the
// recorder and the system, and most of them were written for developers.

import { SERVICE_OFFLINE } from '../service-state.ts'
import { errMsg } from '../text.ts'

const SLOW = "Ombrel's recorder didn't answer in time — try again in a moment."

const TEXTS: [about: RegExp, text: string | ((message: string) => string)][] = [
  [/already (?:recording|starting)/i, (message) => message],
  [
    /\[errno \d+\]|\.ombrel\/data\//i,
    "Ombrel couldn't create this meeting's folder on your Mac — quit and reopen Ombrel, then try again.",
  ],
  [/service is still starting/i, (message) => message],
  [/background service timed out/i, SLOW],
  [/background service/i, SERVICE_OFFLINE],
  // Such a message goes on with the beginning of the answer, in which any word may stand.
  [/\bHTTP (?!401|403)\d{3}/, SERVICE_OFFLINE],
  [/^offline/i, "You're offline — Ombrel needs a connection to transcribe. Reconnect and start again."],
  [/sign|auth|identity|401|403/i, "You're signed out — sign in and try again."],
  [
    /\buv\b|venv|python|runtime/i,
    "Ombrel couldn't finish setting up its recorder (a one-time download) — check your connection and try again.",
  ],
  [/time ?out|timed ?out|abort|didn't answer/i, SLOW],
  [/http|reach|connect|econn|fetch|offline|endpoint/i, SERVICE_OFFLINE],
  [
    /mic|screen|permission|capture|tcc|grant|helper/i,
    'Allow the microphone and system audio (Settings → Privacy & permissions), then try again.',
  ],
  [/^(?:couldn't|recording didn't|ombrel)/i, (message) => message.slice(0, 160)],
  [/./s, (message) => `Couldn't start: ${message.slice(0, 90)}`],
]

export function startFailureText(message: string): string {
  const text = TEXTS.find(([about]) => about.test(message))?.[1] ?? "Couldn't start — try again."
  return typeof text === 'string' ? text : text(message)
}

/** How the message of an error begins when the user has refused a start. */
export const START_CANCELLED_PREFIX = 'cancelled:'

/** Whether a recording didn't start because the user refused it. Then they need no message. */
export function isStartCancelled(error: unknown): boolean {
  // On the way to a page, an error gets the name of the request in front: "Error invoking …: Error: cancelled: …".
  return new RegExp(`(?:^|:\\s+)${START_CANCELLED_PREFIX}`).test(errMsg(error))
}
