// Keeps the user's team as the gateway described it last, so that the screens can show it at once while they load it again.

import { create } from 'zustand'
import type { TeamResult, TeamView } from '../../src/shared/contract/team.ts'
import { friendlyError } from '../app/error-text.ts'
import { inOrder } from '../app/late-answers.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

interface Known {
  /** Null until it is loaded. For a user who is in no team, the view exists but has no `team`. */
  view: TeamView | null
  /** Why the last attempt to load the team failed. */
  problem: string | null
}

const NOTHING: Known = { view: null, problem: null }

const TEXTS = {
  en: {
    signIn: 'Sign in again to see your team.',
    unread: "Couldn't load your team — try again.",
    undone: "Couldn't do that just now — try again.",
  },
  zh: {
    signIn: '请重新登录后查看你的团队。',
    unread: '没能读取你的团队，请重试。',
    undone: '刚才没能完成，请重试。',
  },
}

export const useKnownTeam = create(() => NOTHING)

const begin = inOrder()

useApp.subscribe(({ identity }, before) => {
  if (identity.userId === before.identity.userId) return
  // A request that is still running belongs to the previous account, so its answer must be ignored.
  begin()()
  useKnownTeam.setState(NOTHING)
})

export async function readTeam(): Promise<void> {
  const isInOrder = begin()
  const answer = await resultOf(ombrel.team.get())
  if (!isInOrder()) return
  if (answer.ok) {
    useKnownTeam.setState({ view: answer.value, problem: null })
    useApp.getState().setTeamFromView(answer.value)
    return
  }
  const texts = TEXTS[languageNow()]
  const isSignedOut = answer.code === 'unauthorized'
  useKnownTeam.setState({
    problem: isSignedOut ? texts.signIn : answer.error || texts.unread,
    ...(isSignedOut && { view: null }),
  })
}

/** Called when the team has changed but could not be loaded again, so that no screen shows its old state. */
export function forgetTeam(): void {
  useKnownTeam.setState({ view: null })
}

/** Makes a result of a request that fails altogether, as it does when the core doesn't respond. */
export function resultOf<T>(request: Promise<TeamResult<T>>): Promise<TeamResult<T>> {
  return request.catch((error) => ({ ok: false, error: friendlyError(error, TEXTS[languageNow()].undone) }))
}
