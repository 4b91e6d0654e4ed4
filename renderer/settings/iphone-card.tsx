/*
 * Tells the user how the iPhone shares this account and shows a short id to compare with the one
 * on the phone. The sign-in state from the app store decides whether useSyncKeyId asks the core
 * for the key's id. The status line then has three states that exclude one another: signed out,
 * waiting for an id, and the id itself.
 */
import { useEffect, useState } from 'react'
import { takeAnswer } from '../app/late-answers.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'
import { THIS_MAC } from '../ui/machine.ts'

const TEXTS = {
  en: {
    title: 'iPhone',
    intro:
      'Sign in to Ombrel on your iPhone with this same account, and what you record or save there — meetings, voice notes, articles — lands here on its own. It travels encrypted and waits in a mailbox for at most 30 days. For the phone, Ombrel also uploads your to-dos, and the titles and action items of your last 40 meetings, encrypted as well.',
    signedOut: `Sign in on ${THIS_MAC.en} first.`,
    key: 'Sync key',
    sameKey: '— the iPhone shows the same id.',
    waiting: 'Getting this account’s sync key…',
  },
  zh: {
    title: 'iPhone',
    intro:
      '在 iPhone 上用同一个账号登录 Ombrel，你在那里录下或保存的内容——会议、语音笔记、文章——会自动出现在这里。内容加密传输，在信箱里最多停留 30 天。为了让手机也能看到，Ombrel 还会加密上传你的待办，以及最近 40 场会议的标题和行动项。',
    signedOut: `请先在${THIS_MAC.zh}上登录。`,
    key: '同步密钥',
    sameKey: '——iPhone 上显示的编号与此相同。',
    waiting: '正在获取这个账号的同步密钥…',
  },
}

export function IPhoneCard() {
  const texts = TEXTS[useLanguage()]
  const signedIn = useApp((app) => app.identity.signedIn)
  const key = useSyncKeyId(signedIn)
  // The id is shown as two groups of four characters, so "a1b2c3d4" reads "a1b2 c3d4". Characters
  // after the eighth are not shown.
  return (
    <SettingsCard title={texts.title} intro={texts.intro} place="settings-iphone">
      <p role="status" className="pt-1 pb-2 text-ink">
        {!signedIn && texts.signedOut}
        {signedIn && !key && texts.waiting}
        {signedIn && key && (
          <>
            {texts.key}{' '}
            <span className="font-mono select-text">
              {key.slice(0, 4)} {key.slice(4, 8)}
            </span>{' '}
            {texts.sameKey}
          </>
        )}
      </p>
    </SettingsCard>
  )
}

/** Returns the id of the account's sync key, or null if there is no key yet. The key itself never leaves the core. */
function useSyncKeyId(signedIn: boolean): string | null {
  // Null stands both for an answer that is still due and for an account without a key; the card
  // shows the waiting text for either.
  const [key, setKey] = useState<string | null>(null)
  useEffect(() => {
    if (!signedIn) return
    const drop = takeAnswer(ombrel.account.syncKeyStatus(), ({ present, kid }) =>
      setKey((present && kid) || null),
    )
    // Runs on sign-out and on unmount. Clearing the key alone would not be enough, since an answer
    // still on its way could fill it again; hence drop comes first.
    return () => {
      drop()
      setKey(null)
    }
  }, [signedIn])
  return key
}
