// What the buttons of the set-up's panel do, and the buttons below the assistant's answers that connect Google. The chat tells what came
// of it.

import type { ChipAnswer } from '../../../shared/contract/bot-chat.ts'
import { type GoogleService, isGoogleService } from '../../../shared/google-services.ts'
import { formerSignInWorks } from '../../../shared/google-setup.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { texts } from '../../../shared/untrusted.ts'
import { connectionsChanged } from '../../account/connect-flow.ts'
import { postAssistantNotice, postSystemNotice } from '../../chat/notices.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { finishChange } from '../change-client.ts'
import { useBundledClient, useOwnClient } from '../client-choice.ts'
import { ownClientChosen } from '../client-file.ts'
import { openConsole, openConsoleUrl } from '../console-pages.ts'
import { NO_NETWORK } from '../failure-texts.ts'
import { readMeta, writeMeta } from '../google-account.ts'
import { getGoogleSetup, setGoogleSetup } from '../setup-progress.ts'
import { cancelLogin, type LoginOutcome, loginState, reopenLogin, startLogin } from '../sign-in.ts'
import { workspaceStatus } from '../workspace-status.ts'
import { type DownloadImportEvent, isWatchingDownloads, startDownloadsWatch } from './downloads-watch.ts'
import {
  checkServices,
  chosenServices,
  inSetup,
  setSetupServices,
  setupChanged,
  setupSnapshot,
} from './setup.ts'
import * as words from './setup-texts.ts'

const DONE: ChipAnswer = { ok: true, note: '' }
const REFUSED: ChipAnswer = { ok: false, note: '' }

const tell = (notice: Texts) => postSystemNotice(textIn(resolveUiLanguage(), notice))

type Action = (argument: string) => ChipAnswer | Promise<ChipAnswer>

const ACTIONS: Record<string, Action> = {
  /** The page sends the note as the user's next message. */
  setup: (argument) =>
    argument === 'start' || argument === 'stop'
      ? { ok: true, note: argument === 'start' ? '/setup google' : '/setup stop' }
      : REFUSED,
  reconnect,
  open_console: openPage,
  open_url: (link) => (openConsoleUrl(link) ? DONE : REFUSED),
  mark: (step) => setStep(step, true),
  unmark: (step) => setStep(step, false),
  want,
  use_own: chooseOwnProject,
  use_bundled: chooseSimple,
  login: () => startSignIn(chosenServices()),
  login_cancel: cancelSignIn,
  verify: check,
}

/** Carries out an action. Returns a refusal for one that doesn't exist. */
export async function runAction(action: string, argument: string): Promise<ChipAnswer> {
  const run = Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined
  if (!run) return REFUSED
  const answer = await run(argument)
  setupChanged()
  return answer
}

/** Google's pages that belong to each step that the user marks as done. */
const PAGES: Record<string, string[]> = { project: ['project'], consent: ['consent', 'branding', 'publish'] }

/** With a step that isn't done after all, the user begins again at its first page. */
function setStep(step: string, isDone: boolean): ChipAnswer {
  const pages = Object.hasOwn(PAGES, step) ? PAGES[step]! : null
  if (!pages) return REFUSED
  const opened = texts(getGoogleSetup().opened).filter((page) => isDone || !pages.includes(page))
  setGoogleSetup({ [step]: isDone, opened })
  return DONE
}

async function openPage(page: string): Promise<ChipAnswer> {
  if (!openConsole(page)) return REFUSED
  setGoogleSetup({ opened: [...new Set([...texts(getGoogleSetup().opened), page])] })
  const mustWatch = page === 'client' && !isWatchingDownloads()
  if (mustWatch && !watchDownloads().watching) await tell(words.NOT_WATCHING)
  return DONE
}

export function watchDownloads(): ReturnType<typeof startDownloadsWatch> {
  return startDownloadsWatch((found) => void tellDownload(found))
}

/** Goes on after a restart: records a sign-in that was just done when Ombrel ended, or waits for the user's client again. */
export function resumeSetup(): void {
  tryOrLog('[gws] the sign-in is left to the next start', () => {
    finishChange()
    recordSignIn()
  })
  const isExpected = inSetup() && texts(getGoogleSetup().opened).includes('client')
  if (isExpected && !workspaceStatus().clientReady) watchDownloads()
}

function recordSignIn(): void {
  const { signedIn, switchPending, connectedAt } = workspaceStatus()
  if (!signedIn || switchPending || connectedAt) return
  writeMeta({ ...readMeta(), connectedAt: new Date().toISOString(), services: chosenServices() })
  connectionsChanged.emit()
}

async function tellDownload(found: DownloadImportEvent): Promise<void> {
  setupChanged()
  await tell(found.ok ? words.gotClient(found.clientIdTail) : words.wrongFile(found.error))
}

/** Adds a service to those that the user wants to connect. Gmail needs a Google project of their own. */
function want(service: string): ChipAnswer {
  if (!isGoogleService(service)) return REFUSED
  if (service === 'gmail' && !ownClientChosen()) useOwnProject()
  setSetupServices([...chosenServices(), service])
  return DONE
}

function useOwnProject(): void {
  useOwnClient()
  // All services can be used then.
  setSetupServices([])
}

async function chooseOwnProject(): Promise<ChipAnswer> {
  if (ownClientChosen()) return DONE
  useOwnProject()
  const status = workspaceStatus()
  if (status.clientReady) await tell(words.USES_OWN_AGAIN)
  else await tell(formerSignInWorks(status) ? words.USES_OWN_BESIDE : words.USES_OWN)
  return DONE
}

async function chooseSimple(): Promise<ChipAnswer> {
  const isChosen = useBundledClient()
  const chosen = formerSignInWorks(workspaceStatus()) ? words.USES_BUNDLED_UNSIGNED : words.USES_BUNDLED
  await tell(isChosen ? chosen : words.NO_BUNDLED)
  return isChosen ? DONE : REFUSED
}

/** Signs in again to what was connected before. Without a client for that, the user has to set it up. */
async function reconnect(): Promise<ChipAnswer> {
  const { engine, clientSource, services } = workspaceStatus()
  if (engine && clientSource === 'none') return { ok: true, note: '/setup google' }
  return startSignIn(services)
}

/** If a sign-in is waiting already, its page is opened again. */
async function startSignIn(services: GoogleService[]): Promise<ChipAnswer> {
  if (reopenLogin()) {
    await tell(words.PAGE_REOPENED)
    return DONE
  }
  const { started, authUrl, error = '' } = await startLogin(services)
  if (started) await tell(authUrl ? words.PAGE_OPENED : words.PAGE_COMES)
  // The user has already read about a sign-in that has begun and failed at once.
  else if (loginState().state !== 'failed') await tell(words.notStarted(error))
  return started ? DONE : REFUSED
}

async function cancelSignIn(): Promise<ChipAnswer> {
  if (cancelLogin()) await tell(words.SIGN_IN_CANCELLED)
  return DONE
}

async function check(): Promise<ChipAnswer> {
  await postSystemNotice(outcomeOf(await checkServices()))
  return DONE
}

/** Says what a check has found, given the services that don't work. */
export function outcomeOf(failing: GoogleService[]): string {
  return commonReason(failing) ?? words.checked(failing, resolveUiLanguage())
}

/** Says why no service works, if the reason lies in none of them. */
export function commonReason(failing: GoogleService[]): string | null {
  const { status, checks, lang } = setupSnapshot()
  if (status.expired) return textIn(lang, words.SIGN_IN_EXPIRED)
  const isOffline =
    failing.length > 0 && failing.every((service) => checks?.[service]?.state === 'unreachable')
  return isOffline ? textIn(lang, NO_NETWORK) : null
}

/** Tells how a sign-in in the browser has ended. */
export async function tellSignIn(outcome: LoginOutcome): Promise<void> {
  setupChanged()
  if (outcome.ok) return tell(words.signedIn(outcome.email))
  const failure = textIn(resolveUiLanguage(), words.notCompleted(outcome.error))
  if (inSetup() && ownClientChosen() && loginState().needsClient && !isWatchingDownloads()) watchDownloads()
  if (inSetup()) return postSystemNotice(failure)
  // Without the panel, the user needs a button to try again.
  const again = textIn(resolveUiLanguage(), words.RECONNECT)
  await postAssistantNotice(`${failure}\n>>> [reconnect] ${again}`, { quotesOthers: false })
}
