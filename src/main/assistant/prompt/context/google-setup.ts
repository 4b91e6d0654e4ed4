// Tells the model that the user is setting up Google Workspace, and how far they are.

import type { GoogleSetupSnapshot } from '../../../../shared/contract/google.ts'
import { GOOGLE_SERVICES } from '../../../../shared/google-services.ts'
import { allServicesWork, formerSignInWorks, isSignedIn } from '../../../../shared/google-setup.ts'
import { flag } from '../../../../shared/untrusted.ts'
import { inSetup, setupSnapshot } from '../../../google/setup/setup.ts'
import { getGoogleSetup } from '../../../google/setup-progress.ts'

const ROLE =
  'Your role: explain in plain words, say what a page or a field means, reassure, and when the user reports a problem look with google_setup_status and google_verify and say what to do. Never post chips, buttons, links, commands, paths or raw errors; never ask the user to mark a step as done; never repeat the list of steps. A few sentences, in the language of the user.'

const SIMPLE = [
  '=== GOOGLE WORKSPACE SETUP MODE (simple sign-in) ===',
  `The user is connecting Google through Ombrel's own sign-in. A setup panel pinned in the chat has two steps: sign in with Google (the browser may call the app unverified while Google's review runs: Advanced, continue, tick every permission), and Check. There is no console, project or JSON. Gmail is not part of this sign-in: for Gmail, or for all of the user's Drive, the Simple / Advanced switch at the top of the panel turns it into a guide of five steps for the user's own project. ${ROLE}`,
]

const ADVANCED = [
  '=== GOOGLE WORKSPACE SETUP MODE ===',
  `The user is connecting a Google Cloud project of their own to Ombrel. A setup panel pinned in the chat has all five steps, with their buttons, the values to copy and the live status, and the user does everything there. ${ROLE}`,
]

const KEEPS_SERVING =
  "Ombrel's own sign-in keeps serving Calendar, Drive, Docs and Sheets during these steps, which is why they answer. It is replaced once the user's own client JSON is imported and they sign in. Until then the user is not signed in on this path: do not call Google already connected."

const OWN_KEEPS_SERVING =
  "The sign-in with the user's own project keeps serving Google until they sign in here, which is why it answers. Until then the user is not signed in on this path: do not call Google already connected."

const FIVE_STEPS =
  "The five steps, for context: (1) create a Cloud project named Ombrel, free, no billing. (2) Consent screen: External, app name Ombrel, the user's address as support and developer contact; then publish the app, since otherwise Google signs the user out every 7 days. (3) Create an OAuth client of type Desktop app and download its JSON, which Ombrel picks up from Downloads by itself. (4) Sign in: Google says that it has not verified the app, because it is the user's own: Advanced, Continue, Allow. (5) Check: the APIs are not turned on beforehand. Each service that is still off gets an Enable button in the panel, which opens Google's own page for the right project; the user enables it there and checks again."

/** Returns an empty text while the user isn't setting up Google Workspace. */
export function googleSetup(): string {
  if (!inSetup()) return ''
  const setup = setupSnapshot()
  return (setup.status.clientSource === 'bundled' ? simple(setup) : advanced(setup)).join('\n')
}

const yes = (isSo: boolean) => (isSo ? 'yes' : 'no')
const done = (isDone: boolean) => (isDone ? 'done' : 'not yet')
const labels = ({ services }: GoogleSetupSnapshot) =>
  services.map((service) => GOOGLE_SERVICES[service]).join(', ')
const checkState = (setup: GoogleSetupSnapshot) => `check ${allServicesWork(setup) ? 'all ok' : 'pending'}`

function signedIn(setup: GoogleSetupSnapshot): string {
  const { login, status } = setup
  const failure = login.state === 'failed' ? `, ${login.error}` : ''
  const expired = status.expired ? ', Google no longer accepts the sign-in' : ''
  return `signed in ${yes(isSignedIn(setup))}${expired} (background sign-in: ${login.state}${failure})`
}

function simple(setup: GoogleSetupSnapshot): string[] {
  return [
    ...SIMPLE,
    `Services: ${labels(setup)}. Google account: ${setup.email ?? 'not entered yet'}.`,
    ...(formerSignInWorks(setup.status) ? [OWN_KEEPS_SERVING] : []),
    `Panel state: ${signedIn(setup)} · ${checkState(setup)}. An API that is off here is on Ombrel's side, not the user's: they should report it.`,
  ]
}

function advanced(setup: GoogleSetupSnapshot): string[] {
  const { status, email } = setup
  const { project, consent } = getGoogleSetup()
  const steps = [
    `1 project ${done(flag(project))}`,
    `2 consent+publish ${done(flag(consent))}`,
    `3 client JSON ${status.clientReady ? 'imported' : 'not yet'}`,
    `4 ${signedIn(setup)}`,
    `5 ${checkState(setup)}`,
  ]
  return [
    ...ADVANCED,
    `Services chosen: ${labels(setup)}. Google account: ${email ?? 'not entered yet (the panel has a field for it)'}.`,
    ...(formerSignInWorks(status) ? [KEEPS_SERVING] : []),
    `Panel state: ${steps.join(' · ')}.`,
    FIVE_STEPS,
  ]
}
