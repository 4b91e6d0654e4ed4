/*
 * Lets the user decide whether colleagues can find them by name, and lists what is shared below
 * that. The setting is loaded and saved through the one `sharing` object, which the card reads
 * with `useSavedSettings`. `content` turns the current value into one of five displays: checking,
 * signed out, offline, no company, or the switch. A failed load arrives as an ordinary value
 * marked `isOffline`, so the card itself can offer another try.
 */
import { useState } from 'react'
import type { Discoverable } from '../../src/shared/contract/share.ts'
import { createSavedSettings, useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { SharedList } from './shared-list.tsx'
import { ToggleRow } from './toggle-row.tsx'

/** This setting is stored by the gateway, which can't always be reached. */
type Sharing = Discoverable & { isOffline?: boolean }

const sharing = createSavedSettings<Sharing>({
  isRemote: true,
  // A rejected request becomes a value here. `org` and `on` are only fillers in it: `content`
  // tests `isOffline` before `org`, otherwise a lost connection would show the text about signing
  // in with a work email.
  load: () => ombrel.share.getDiscoverable().catch(() => ({ org: null, on: false, isOffline: true })),
  // A value without `on` is sent as off.
  save: ({ on = false }) => ombrel.share.setDiscoverable(on),
})

const TEXTS = {
  en: {
    title: 'Sharing',
    intro: 'Share a Knowledge page or a meeting recap from its page — people get a read-only copy by email.',
    checking: 'Checking…',
    signedOut: 'Sign in to see sharing options.',
    offline: "Couldn't load sharing options — try again.",
    again: 'Try again',
    find: (org: string) => `Let people at ${org} find me`,
    findMore:
      "Colleagues on your company email domain can pick you by name when they share. Off, and they'll need to type your address.",
    noCompany: 'Sign in with a work email and colleagues on that domain can find you by name when sharing.',
  },
  zh: {
    title: '分享',
    intro: '在知识页面或会议页面里就能分享这一页或会议纪要——对方会通过邮件收到只读副本。',
    checking: '检查中…',
    signedOut: '登录后可查看分享选项。',
    offline: '没能读取分享选项——请再试一次。',
    again: '重试',
    find: (org: string) => `让 ${org} 的同事找到我`,
    findMore: '使用同一公司邮箱域名的同事分享时可以按名字选到你。关闭后，他们需要输入你的邮箱地址。',
    noCompany: '用工作邮箱登录后，同一域名的同事分享时可以按名字找到你。',
  },
}

export function SharingCard() {
  const texts = TEXTS[useLanguage()]
  const { settings, problem, change } = useSavedSettings(sharing)
  const [isChecking, setChecking] = useState(false)

  // Needed because `content` shows its first checking line only while there are no settings at
  // all. After a failed load there is a value, so this flag changes the text and disables the link
  // until the new read has ended.
  async function checkAgain() {
    setChecking(true)
    await sharing.read()
    setChecking(false)
  }

  function content() {
    if (!settings) return <Line>{texts.checking}</Line>
    const { org, on, isSignedOut, isOffline } = settings
    if (isSignedOut) return <Line>{texts.signedOut}</Line>
    if (isOffline) {
      return (
        <Line>
          {isChecking ? texts.checking : texts.offline}{' '}
          <LinkButton disabled={isChecking} onClick={() => void checkAgain()}>
            {texts.again}
          </LinkButton>
        </Line>
      )
    }
    // Reached only with a loaded value of a signed-in user, so an empty `org` means that there is
    // no company to name in the switch's title.
    if (!org) return <Line>{texts.noCompany}</Line>
    return (
      <ToggleRow
        title={texts.find(org)}
        subtitle={texts.findMore}
        checked={on}
        onChange={(wanted) => void change({ on: wanted })}
      />
    )
  }

  return (
    <SettingsCard title={texts.title} intro={texts.intro} problem={problem}>
      {content()}
      <SharedList />
    </SettingsCard>
  )
}

function Line({ children }: { children: React.ReactNode }) {
  return (
    <p role="status" className="pt-1 pb-2 text-ink">
      {children}
    </p>
  )
}
