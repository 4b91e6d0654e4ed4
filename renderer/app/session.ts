// What the main window knows about the core, the local service, the account, its team and the running recording.

import type { StateCreator } from 'zustand'
import type { RecordingUpdate } from '../../src/shared/contract/recording.ts'
import type { TeamView } from '../../src/shared/contract/settings.ts'
import type { Identity, LocalServiceStatus, UpdateState } from '../../src/shared/contract/system.ts'
import { ombrel } from '../ombrel.ts'
import { followState, inOrder } from './late-answers.ts'
import { readFlag, recall, remember, writeFlag } from './remembered.ts'
import type { AppState } from './store.ts'

const SIGNED_IN = 'ombrel.signedIn'
const ONBOARDED = 'ombrel.onboarded'
const REGATE = 'ombrel.regate'
/** The account of the last answer; with it the window opens as it was left, before the local service runs. */
const IDENTITY = 'ombrel.identity'

const SIGNED_OUT: Identity = { signedIn: false }

export interface Session {
  startupComplete: boolean
  daemon: LocalServiceStatus
  identity: Identity
  /** The connection was looked at once, so `daemon` and `identity` mean something. */
  authChecked: boolean
  /** Somebody was signed in when the local service last answered; it holds while the service is down. */
  everSignedIn: boolean
  onboarded: boolean
  /** The onboarding is shown once more, because a grant has changed. */
  regate: boolean
  team: { name: string; role: string } | null
  live: RecordingUpdate | null
  update: UpdateState | null

  refreshConnection(): Promise<void>
  refreshTeam(): Promise<void>
  setTeamFromView(teamView: TeamView): void
  markSignedOut(): void
  regateOnboarding(): void
  completeOnboarding(): void
  /** The subscriptions begin with how things stand, and return the function that ends them. */
  subscribeLive(): () => void
  subscribeStartup(): () => void
  subscribeUpdate(): () => void
}

const beginLook = inOrder()
const lastIdentity = recall<Identity>(IDENTITY)

export const createSession: StateCreator<AppState, [], [], Session> = (set, get) => ({
  startupComplete: false,
  daemon: { reachable: lastIdentity !== null },
  identity: lastIdentity ?? SIGNED_OUT,
  authChecked: false,
  everSignedIn: readFlag(SIGNED_IN),
  onboarded: readFlag(ONBOARDED),
  regate: readFlag(REGATE),
  team: null,
  live: null,
  update: null,

  async refreshConnection() {
    const isInOrder = beginLook()
    const daemon = await ombrel.daemon.status()
    // A service that is away signs nobody out.
    const identity = daemon.reachable ? await ombrel.daemon.identity() : get().identity
    if (!isInOrder()) return
    if (daemon.reachable) {
      writeFlag(SIGNED_IN, identity.signedIn)
      remember(IDENTITY, identity.signedIn ? identity : null)
    }

    // Records that say the same stay the same objects: this runs every few seconds, and nothing should redraw.
    const known = get()
    const identityChanged = differs(identity, known.identity)
    set({
      daemon: differs(daemon, known.daemon) ? daemon : known.daemon,
      identity: identityChanged ? identity : known.identity,
      everSignedIn: daemon.reachable ? identity.signedIn : known.everSignedIn,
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
    // Whoever joined, left or signed in as somebody else meanwhile has a newer answer.
    const isNews = get().team === team && get().identity === identity
    if (answer?.ok && isNews) get().setTeamFromView(answer.value)
  },

  setTeamFromView({ team: its, me }) {
    const team = its && me ? { name: its.name, role: me.role } : null
    if (!differs(team, get().team)) return
    const mayAdminister = team?.role === 'admin'
    set({ team, view: get().view === 'admin' && !mayAdminister ? 'settings' : get().view })
  },

  markSignedOut() {
    // What is being asked now may still tell of somebody who is signed in.
    beginLook()()
    writeFlag(SIGNED_IN, false)
    remember(IDENTITY, null)
    set({ identity: SIGNED_OUT, everSignedIn: false })
  },

  regateOnboarding() {
    writeFlag(ONBOARDED, false)
    writeFlag(REGATE, true)
    set({ onboarded: false, regate: true })
  },

  completeOnboarding() {
    writeFlag(ONBOARDED, true)
    writeFlag(REGATE, false)
    // The main window tells the core again at its next start.
    ombrel.onboarding.complete().catch(() => {})
    set({ onboarded: true, regate: false })
  },

  subscribeLive() {
    // The core tells only changes, and a quiet meeting has none for a page that was loaded in the middle of it.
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

/** The local service can be asked. A window that opens as it was left is there before it. */
export const hasService = (app: Session) => app.startupComplete && app.daemon.reachable

const differs = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other)
