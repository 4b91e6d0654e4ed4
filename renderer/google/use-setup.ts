// What the page knows of the set-up of Google Workspace. The core decides what the user has done, and each action of the panel shows
// in its next answer.

import { create } from 'zustand'
import type { GoogleSetupSnapshot } from '../../src/shared/contract/google.ts'
import { friendlyError } from '../app/error-text.ts'
import { inOrder } from '../app/late-answers.ts'
import { together } from '../app/subscriptions.ts'
import { ombrel } from '../ombrel.ts'

interface Setup {
  snapshot: GoogleSetupSnapshot | null
  /** The action that the core is carrying out, with its argument. */
  running: string | null
  /** Why the last action could not be carried out, if nothing else tells. */
  problem: string | null
}

export const useSetup = create<Setup>(() => ({ snapshot: null, running: null, problem: null }))

/** While the user is in the browser, steps are done there that no event reports. */
const LOOK_MS = 2000

const begin = inOrder()

export async function readSetup(): Promise<void> {
  const isInOrder = begin()
  // After a failure, the panel stays as it was until the next answer.
  const snapshot = await ombrel.google.setupSnapshot().catch(() => null)
  if (snapshot && isInOrder()) useSetup.setState({ snapshot })
}

/** Keeps the state up to date. Returns a function that stops this. */
export function followSetup(): () => void {
  const look = () => void readSetup()
  look()
  const looking = setInterval(() => useSetup.getState().snapshot?.active && look(), LOOK_MS)
  return together(ombrel.google.onSetupChanged(look), ombrel.account.onConnectionsChanged(look), () =>
    clearInterval(looking),
  )
}

/** Has the core carry out an action, unless it is doing that already. The chat tells what came of it. */
export async function runSetup(action: string, argument = ''): Promise<void> {
  const running = `${action}:${argument}`
  if (useSetup.getState().running === running) return
  useSetup.setState({ running, problem: null })
  try {
    await ombrel.google.action(action, argument)
  } catch (error) {
    useSetup.setState({ problem: friendlyError(error, FAILED[useSetup.getState().snapshot!.lang]) })
  }
  // A link that stays usable may have begun another action meanwhile.
  if (useSetup.getState().running === running) useSetup.setState({ running: null })
  await readSetup()
}

const FAILED = { en: "That didn't work — try once more.", zh: '没有成功，请再试一次。' }

/** Lets the user choose the file with their client, in case Ombrel hasn't found it among the downloads. */
export async function pickClient(): Promise<void> {
  useSetup.setState({ problem: null })
  const { lang } = useSetup.getState().snapshot!
  const answer = await ombrel.google.pickClientSecret().catch(() => ({ error: FAILED[lang] }))
  if ('error' in answer) useSetup.setState({ problem: answer.error })
  await readSetup()
}
