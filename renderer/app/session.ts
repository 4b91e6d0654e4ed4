// The part of the main window's state that comes from the core: the local service, the account and its team, the running
// recording and updates.

import type { Identity, LocalServiceStatus } from '../../src/shared/contract/daemon.ts'
import type { RecordingUpdate } from '../../src/shared/contract/recording.ts'
import type { TeamView } from '../../src/shared/contract/team.ts'
import type { UpdateState } from '../../src/shared/contract/update.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { ombrel } from '../ombrel.ts'
import { followState, inOrder } from './late-answers.ts'
import type { Navigation } from './navigation.ts'
import { readFlag, recall, remember, writeFlag } from './remembered.ts'

const SIGNED_IN = 'ombrel.signedIn'
const ONBOARDED = 'ombrel.onboarded'
const AGAIN_KEY = 'ombrel.regate'
/** The account in the last answer. With it, the window can show the user's screens before the local service runs. */
const IDENTITY = 'ombrel.identity'

/** For the short places. The live window says more about it. */
export const RECORDING_LOST: Texts = { en: 'Recording may have stopped', zh: '录音可能已经停了' }

const SIGNED_OUT: Identity = { signedIn: false }

export interface Session {
  startupComplete: boolean
  localService: LocalServiceStatus
  identity: Identity
  /** `localService` and `identity` come from the core, no longer from what the page remembered. */
  authChecked: boolean
  /** Somebody was signed in when the local service last answered. This stays true while the service is down. */
  everSignedIn: boolean
  onboarded: boolean
  /** The onboarding is shown once more, because a permission has changed. */
  isOnboardingAgain: boolean
  team: { name: string; role: string } | null
  live: RecordingUpdate | null
  update: UpdateState | null

  refreshConnection(): Promise<void>
  refreshTeam(): Promise<void>
  setTeamFromView(teamView: TeamView): void
  markSignedOut(): void
  repeatOnboarding(): void
  completeOnboarding(): void
  // Each subscription first asks for the current state, and returns a function that ends it.
  subscribeLive(): () => void
  subscribeStartup(): () => void
  subscribeUpdate(): () => void
}

const beginLook = inOrder()
const lastIdentity = recall<Identity>(IDENTITY)

export const createSession = (
  set: (change: Partial<Navigation & Session>) => void,
  get: () => Navigation & Session,
): Session => ({
  startupComplete: false,
  localService: { reachable: lastIdentity !== null },
  identity: lastIdentity ?? SIGNED_OUT,
  authChecked: false,
  everSignedIn: readFlag(SIGNED_IN),
  onboarded: readFlag(ONBOARDED),
  isOnboardingAgain: readFlag(AGAIN_KEY),
  team: null,
  live: null,
  update: null,

  async refreshConnection() {
    const isInOrder = beginLook()
    const localService = await ombrel.daemon.status()
    // While the local service can't be reached, the user stays signed in.
    const identity = localService.reachable ? await ombrel.daemon.identity() : get().identity
    if (!isInOrder()) return
    if (localService.reachable) {
      writeFlag(SIGNED_IN, identity.signedIn)
      remember(IDENTITY, identity.signedIn ? identity : null)
    }

    // This runs every few seconds. A record with the same content stays the same object, so that no screen is drawn again.
    const known = get()
    const identityChanged = differs(identity, known.identity)
    set({
      localService: differs(localService, known.localService) ? localService : known.localService,
      identity: identityChanged ? identity : known.identity,
      everSignedIn: localService.reachable ? identity.signedIn : known.everSignedIn,
      authChecked: true,
    })
    if (identityChanged || !known.authChecked) void get().refreshTeam()
  },

  async refreshTeam() {
    if (!get().identity.signedIn) {
      if (get().team) set({ team: null, view: get().view === 'admin' ? 'home' : get().view })
      return
    }
    const { team, identity } = get()
    const answer = await ombrel.team.get().catch(() => null)
    // The user may have joined or left a team, or changed the account, since this was asked.
    const isNews = get().team === team && get().identity === identity
    if (answer?.ok && isNews) get().setTeamFromView(answer.value)
  },

  setTeamFromView({ team: teamInView, me }) {
    const team = teamInView && me ? { name: teamInView.name, role: me.role } : null
    if (!differs(team, get().team)) return
    const mayAdminister = team?.role === 'admin'
    set({ team, view: get().view === 'admin' && !mayAdminister ? 'settings' : get().view })
  },

  markSignedOut() {
    // An answer that is still on its way may say that the user is signed in. This makes it too old to count.
    beginLook()()
    writeFlag(SIGNED_IN, false)
    remember(IDENTITY, null)
    set({ identity: SIGNED_OUT, everSignedIn: false })
  },

  repeatOnboarding() {
    writeFlag(ONBOARDED, false)
    writeFlag(AGAIN_KEY, true)
    set({ onboarded: false, isOnboardingAgain: true })
  },

  completeOnboarding() {
    writeFlag(ONBOARDED, true)
    writeFlag(AGAIN_KEY, false)
    // If this fails, the main window tells the core again at its next start.
    ombrel.onboarding.complete().catch(() => {})
    set({ onboarded: true, isOnboardingAgain: false })
  },

  subscribeLive() {
    // The core pushes only changes. A page that is loaded during a quiet meeting would hear of none, so it asks first.
    const ask = async (): Promise<RecordingUpdate | null> => {
      const session = await ombrel.recording.active()
      return session && { state: { recording: true, session }, segments: [] }
    }
    return followState(ask, ombrel.recording.onUpdate, (live) => set({ live }))
  },

  subscribeStartup: () =>
    followState(ombrel.startup.status, ombrel.startup.onChanged, ({ complete }) => {
      set({ startupComplete: complete })
      if (complete) void get().refreshConnection()
    }),

  subscribeUpdate: () => followState(ombrel.update.state, ombrel.update.onState, (update) => set({ update })),
})

export const isRecording = (app: Session) => app.live?.state.recording ?? false

/** Whether requests to the local service can work. The main window may open before the service has started. */
export const hasService = (app: Session) => app.startupComplete && app.localService.reachable

const differs = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)
