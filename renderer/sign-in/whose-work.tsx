/*
 * Asks the core once, on mounting, who will own work that is done while signed out, and turns the
 * answer into one sentence.
 */
import { useEffect, useState } from 'react'
import type { WorkOwner } from '../../src/shared/contract/account.ts'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'

const TEXTS = {
  en: {
    // An empty address falls back to a general description, so the sentence stays complete.
    last: (email: string) =>
      `What you record or save now goes to ${email || 'the account that was signed in last'} at its next sign-in. No other account gets it.`,
    first: 'The first account to sign in takes over anything recorded here before signing in.',
    // The path ends in the given space: 'abc' reads as ~/.ombrel/users/abc.
    nobody: (space: string) =>
      `What you record or save now goes to no account. It stays in ~/.ombrel/users/${space}.`,
  },
  zh: {
    last: (email: string) =>
      `现在录下或保存的内容，会在 ${email || '上次登录的账号'} 下次登录时归入该账号，其他账号拿不到。`,
    first: '登录前在这里录下的内容，归第一个登录的账号。',
    nobody: (space: string) => `现在录下或保存的内容不归任何账号，会留在 ~/.ombrel/users/${space}。`,
  },
}

/** Says who gets what is recorded or saved while nobody is signed in. */
export function WhoseWork() {
  const texts = TEXTS[useLanguage()]
  const [owner, setOwner] = useState<WorkOwner | null>(null)
  useEffect(() => {
    ombrel.account.whoseWork().then(setOwner, () => {})
  }, [])
  // Nothing is shown before the answer, or after a failed request, which leaves `owner` null.
  if (!owner) return null
  if (owner.who === 'first') return texts.first
  // `email` is read only for `last`, and `space` only for the remaining case.
  return owner.who === 'last' ? texts.last(owner.email) : texts.nobody(owner.space)
}
