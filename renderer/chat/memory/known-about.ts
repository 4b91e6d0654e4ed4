// The summary of what Ombrel remembers about the user. Until it has been written for the first time, a shorter text of an earlier
// version, the profile, takes its place.

import { create } from 'zustand'
import type { AboutPage } from '../../../src/shared/contract/bot-memory.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

interface Known {
  about: AboutPage | null
  profile: { text: string; updatedAt: number } | null
  isRefreshing: boolean
}

export const useAbout = create<Known>(() => ({ about: null, profile: null, isRefreshing: false }))

/** Loads the summary now and whenever the memories change. Returns a function that stops this. */
export function followAbout(): () => void {
  void loadAbout()
  return ombrel.bot.onMemoriesChanged(loadAbout)
}

const begin = newestOnly()

async function loadAbout(): Promise<void> {
  const isNewest = begin()
  const [about, profile] = await Promise.all([
    ombrel.bot.about().catch(() => useAbout.getState().about),
    ombrel.bot.memoryProfile().catch(() => null),
  ])
  if (isNewest()) useAbout.setState({ about, profile })
}

const NOT_REFRESHED = { en: "Couldn't update this page", zh: '没能更新，再试一次' }

/** Lets the core write the summary again, which can take a minute. */
export async function refreshAbout(): Promise<void> {
  if (useAbout.getState().isRefreshing) return
  useAbout.setState({ isRefreshing: true })
  try {
    const about = await ombrel.bot.aboutRefresh()
    if (about) useAbout.setState({ about })
    // A summary that was requested earlier must not replace the new one.
    void loadAbout()
  } catch (error) {
    showFailure(error, NOT_REFRESHED[languageNow()])
  }
  useAbout.setState({ isRefreshing: false })
}
