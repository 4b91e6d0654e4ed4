import { useEffect, useState } from 'react'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'

const TEXTS = {
  en: {
    known: (email: string) =>
      `What you record or save now goes to ${email} at the next sign-in. No other account gets it.`,
    first: 'The first account to sign in takes over anything recorded here before signing in.',
  },
  zh: {
    known: (email: string) => `现在录下或保存的内容属于 ${email}，重新登录后就能看到。其他账号都拿不到。`,
    first: '登录前在这里录下的内容，归第一个登录的账号。',
  },
}

/** Says who gets what is recorded or saved while nobody is signed in. */
export function WhoseWork() {
  const texts = TEXTS[useLanguage()]
  const [email, setEmail] = useState<string | null>(null)
  useEffect(() => {
    ombrel.account.whoseWork().then(setEmail, () => {})
  }, [])
  return email ? texts.known(email) : texts.first
}
