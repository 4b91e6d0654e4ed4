// The user's team as the gateway told it last. The screens paint from it at once, and read it anew.

import { create } from 'zustand'
import type { TeamResult, TeamView } from '../../src/shared/contract/settings.ts'
import { friendlyError } from '../app/error-text.ts'
import { languageNow } from '../app/interface-language.ts'
import { newestOnly } from '../app/late-answers.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'

interface Known {
  /** null until it was read; without a team in it for somebody who is in none. */
  view: TeamView | null
  /** Why it could not be read the last time. */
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

const begin = newestOnly()

useApp.subscribe(({ identity }, before) => {
  if (identity.userId === before.identity.userId) return
  // What is under way tells of the other account.
  begin()
  useKnownTeam.setState(NOTHING)
})

export async function readTeam(): Promise<void> {
  const isNewest = begin()
  const answer = await answered(ombrel.team.get())
  if (!isNewest()) return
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

/** What is known holds no longer, and nobody is to take it for the present. */
export function forgetTeam(): void {
  useKnownTeam.setState({ view: null })
}

/** A refusal has a sentence of the core's; only a core that is gone has none. */
export function answered<T>(request: Promise<TeamResult<T>>): Promise<TeamResult<T>> {
  return request.catch((error) => ({ ok: false, error: friendlyError(error, TEXTS[languageNow()].undone) }))
}
