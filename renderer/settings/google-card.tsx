/*
 * Draws the card for Google Workspace: the state of the connection, an optional proxy, and the
 * ways to sign out or forget everything. The connection status decides which rows, buttons and
 * texts appear, and setting up or repairing is handed over to the chat. Checking, signing out and
 * forgetting share one running state, so that only one of them is started at a time. The results
 * of a check live in the card and are dropped after a successful sign-out, while the proxy is a
 * saved setting with its own row.
 */
import { useState } from 'react'
import type { GoogleChecks, GoogleStatus } from '../../src/shared/contract/google.ts'
import type { GoogleService } from '../../src/shared/google-services.ts'
import { formerSignInWorks } from '../../src/shared/google-setup.ts'
import { BETWEEN_NAMES, type InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { useConnectionState } from '../app/connection-state.ts'
import { createSavedSettings, useSavedSettings } from '../app/saved-settings.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { showActionToast } from '../app/toast.tsx'
import { CHECK_WORDS, SERVICE_LABELS } from '../google/service-words.ts'
import { setUpGoogle } from '../google/set-up-google.ts'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { ConfirmRow } from '../ui/confirm-row.tsx'
import { SavedField } from '../ui/fields/saved-field.tsx'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { THIS_MAC } from '../ui/machine.ts'
import { SettingRow } from '../ui/setting-row.tsx'

/**
 * `off` holds one sentence in three pieces: the text before the link, the link itself and the text
 * after it. Both languages need all three in this order, because the display takes them apart by
 * position.
 */
const TEXTS = {
  en: {
    intro: `Calendar, Docs, Sheets and Drive with a Google sign-in. The sign-in stays on ${THIS_MAC.en}. Ombrel never deletes, archives or relabels anything in Google.`,
    connection: 'Connection',
    loading: 'Checking…',
    noEngine: "This build doesn't include the Google engine yet — update Ombrel.",
    // The address may be empty, for instance when the status has none; then the text says only
    // that the user is signed in.
    signedIn: (email: string) => (email ? `Signed in as ${email}` : 'Signed in'),
    expired: 'Google no longer accepts the sign-in. Sign in again in Chat.',
    hasClient: 'Client JSON imported — the sign-in step is still to do.',
    none: 'Not set up yet. Ombrel walks you through it in Chat.',
    check: 'Check',
    checking: 'Checking…',
    setUp: 'Set up in Chat',
    goOn: 'Continue in Chat',
    signInAgain: 'Sign in again',
    unchecked: "Couldn't check the connection just now.",
    off: ["Something's off — ", 'fix it in Chat', '.'],
    proxy: 'Proxy',
    proxyHint:
      "Only if your network can't reach Google directly — http://, https:// or socks5://. Empty means none.",
    noProxy: 'none',
    badProxy: "Ombrel can't use this address. It should look like http://host:port.",
    signOut: 'Sign out',
    signOutHint: `Forget the Google sign-in on ${THIS_MAC.en}. Your notes are untouched; the imported client JSON stays so reconnecting is one step.`,
    signOutHintSimple: `Forget the Google sign-in on ${THIS_MAC.en}. Your notes are untouched.`,
    client: 'Client JSON',
    clientHint: `Kept on ${THIS_MAC.en}, so reconnecting is one step.`,
    signingOut: 'Signing out…',
    signedOut: 'Signed out of Google Workspace.',
    notSignedOut: "Couldn't sign out of Google — try again.",
    forget: 'Forget everything…',
    forgetHint: 'Also forgets the client JSON. To connect again, you need to import it once more.',
    forgetHintSimple: 'Also forgets a client JSON that you imported earlier.',
    forgetNow: 'Forget',
    forgetting: 'Forgetting…',
    keep: 'Keep',
    forgotten: `Google Workspace forgotten on ${THIS_MAC.en}.`,
  },
  zh: {
    intro: `用 Google 登录连接日历、文档、表格和 Drive。登录信息只留在${THIS_MAC.zh}上。Ombrel 绝不会在 Google 里删除、归档或改标签。`,
    connection: '连接',
    loading: '检查中…',
    noEngine: '这个版本还没有带 Google 引擎，请更新 Ombrel。',
    signedIn: (email: string) => (email ? `已登录：${email}` : '已登录'),
    expired: 'Google 不再接受这次登录，请在聊天里重新登录。',
    hasClient: '客户端 JSON 已导入，还差登录这一步。',
    none: '还没有设置。Ombrel 会在聊天里带你完成。',
    check: '检查',
    checking: '检查中…',
    setUp: '在聊天里设置',
    goOn: '在聊天里继续',
    signInAgain: '重新登录',
    unchecked: '刚才没能检查连接。',
    off: ['有服务没通——', '在聊天里修复', '。'],
    proxy: '代理',
    proxyHint: '只有网络不能直接访问 Google 时才需要：http://、https:// 或 socks5://。留空表示不用。',
    noProxy: '无',
    badProxy: '这个地址不能用。应该像 http://主机:端口 这样。',
    signOut: '退出登录',
    signOutHint: `忘掉${THIS_MAC.zh}上的 Google 登录。你的笔记不受影响；导入的客户端 JSON 会保留，重新连接只需一步。`,
    signOutHintSimple: `忘掉${THIS_MAC.zh}上的 Google 登录。你的笔记不受影响。`,
    client: '客户端 JSON',
    clientHint: `保留在${THIS_MAC.zh}上，重新连接只需一步。`,
    signingOut: '正在退出…',
    signedOut: '已退出 Google Workspace。',
    notSignedOut: '没能退出 Google，请再试一次。',
    forget: '全部忘掉…',
    forgetHint: '客户端 JSON 也会忘掉。要再次连接，需要重新导入。',
    forgetHintSimple: '以前导入过的客户端 JSON 也会忘掉。',
    forgetNow: '忘掉',
    forgetting: '正在忘掉…',
    keep: '保留',
    forgotten: `${THIS_MAC.zh}上的 Google Workspace 已忘掉。`,
  },
}

const proxySetting = createSavedSettings<{ proxy: string }>({
  load: async () => ({ proxy: await ombrel.google.proxy() }),
  async save({ proxy = '' }) {
    // The value is read back after saving, so that the field shows what was really stored and not
    // what was typed. The write has to finish first, or the old value could come back.
    await ombrel.google.setProxy(proxy)
    // The core adds "http://" where it is missing.
    return { proxy: await ombrel.google.proxy() }
  },
})

export function GoogleCard() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Null or undefined as long as the status isn't known. The buttons and texts below have to cope
  // with that, so they test it before they use a field.
  const status = useConnectionState(ombrel.google.status)
  const [checks, setChecks] = useState<GoogleChecks | null>(null)
  // Names the action in progress and not just that there is one: the name picks the button that
  // looks busy, while any value other than null blocks the others.
  const [running, setRunning] = useState<'check' | 'sign-out' | 'forget' | null>(null)
  // True only for a client that the user supplied and that is ready for use. It picks the texts
  // about keeping or importing the client JSON, and it keeps the row for forgetting visible after
  // a sign-out.
  const hasOwnClient = status?.clientSource === 'own' && status.clientReady

  // Needs a known status, which its button guarantees by appearing only for a working sign-in. A
  // failure is handled as a toast inside `then`, so the running state is cleared either way. The
  // results of an earlier check stay visible in that case.
  async function check() {
    setRunning('check')
    await ombrel.google
      .verify(status!.services)
      .then(setChecks, () => showActionToast(texts.unchecked, 'error'))
    setRunning(null)
  }

  // Signs out, and with `wipe` also forgets the client JSON. The two cases differ in the running
  // state and the success message, but share the message for a failure. The result tells the
  // confirming row whether it worked; the plain sign-out button ignores it.
  async function disconnect(wipe: boolean): Promise<boolean> {
    setRunning(wipe ? 'forget' : 'sign-out')
    // Turns both outcomes into a boolean, so a rejected request doesn't skip the steps that clear
    // the running state and inform the user.
    const isDone = await ombrel.google.disconnect(wipe).then(
      () => true,
      () => false,
    )
    setRunning(null)
    // The results belong to the sign-in that has just gone. After a failure the sign-in may still
    // be there, so they stay.
    if (isDone) setChecks(null)
    if (isDone) showActionToast(wipe ? texts.forgotten : texts.signedOut)
    else showActionToast(texts.notSignedOut, 'error')
    return isDone
  }

  // A sign-in that hasn't expired gets the check button. Otherwise the setup button appears,
  // labelled by the first case that fits: an expired sign-in asks to sign in again, the user's own
  // client asks to continue, and anything else starts the setup. It stays disabled without an
  // engine or a known status. The last row also appears without a sign-in if the user's own client
  // is there, so that the client can still be forgotten. The confirming row isn't disabled during
  // its own action, as it has a running text for that.
  return (
    <SettingsCard title="Google Workspace" intro={texts.intro} place="settings-google-workspace">
      <SettingRow
        title={texts.connection}
        subtitle={connectionLine(status, language)}
        below={checks && <Checks checks={checks} />}
      >
        {/* The earlier sign-in works while the user still sets up another Google project. */}
        {status && formerSignInWorks(status) && (
          <Button onClick={() => void setUpGoogle()}>{texts.goOn}</Button>
        )}
        {status?.signedIn && !status.expired ? (
          <Button busy={running === 'check'} disabled={running !== null} onClick={() => void check()}>
            {running === 'check' ? texts.checking : texts.check}
          </Button>
        ) : (
          <Button disabled={!status?.engine} onClick={() => void setUpGoogle()}>
            {status?.expired ? texts.signInAgain : hasOwnClient ? texts.goOn : texts.setUp}
          </Button>
        )}
      </SettingRow>
      <ProxyRow />
      {(status?.signedIn || hasOwnClient) && (
        <SettingRow
          title={status.signedIn ? texts.signOut : texts.client}
          subtitle={
            !status.signedIn ? texts.clientHint : hasOwnClient ? texts.signOutHint : texts.signOutHintSimple
          }
          below={
            <div className="mt-2">
              <ConfirmRow
                ask={texts.forget}
                consequence={hasOwnClient ? texts.forgetHint : texts.forgetHintSimple}
                confirm={texts.forgetNow}
                running={texts.forgetting}
                keep={texts.keep}
                disabled={running !== null && running !== 'forget'}
                onConfirm={() => disconnect(true)}
              />
            </div>
          }
        >
          {status.signedIn && (
            <Button
              busy={running === 'sign-out'}
              disabled={running !== null}
              onClick={() => void disconnect(false)}
            >
              {running === 'sign-out' ? texts.signingOut : texts.signOut}
            </Button>
          )}
        </SettingRow>
      )}
    </SettingsCard>
  )
}

/**
 * The order of the tests matters. A missing engine goes before everything the sign-in could say,
 * and an expired sign-in is tested before `signedIn`, because a status can be both signed in and
 * expired and would otherwise read as working.
 */
function connectionLine(status: GoogleStatus | null | undefined, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  if (!status) return texts.loading
  const { engine, signedIn, expired, clientReady, clientSource, email = '', services } = status
  if (!engine) return texts.noEngine
  if (expired) return texts.expired
  // A client that is ready but isn't the user's own doesn't count as a step already done, so it
  // gets the same text as no setup at all.
  if (!signedIn) return clientReady && clientSource === 'own' ? texts.hasClient : texts.none
  const names = services.map((service) => SERVICE_LABELS[service]).join(BETWEEN_NAMES[language])
  // The filter drops an empty list of names, so that a sign-in without services doesn't end in a
  // dangling " · ".
  return [texts.signedIn(email), names].filter(Boolean).join(' · ')
}

function Checks({ checks }: { checks: GoogleChecks }) {
  const language = useLanguage()
  const [before, link, after] = TEXTS[language].off
  // `Object.keys` is typed as plain strings, hence the cast. The list comes from the results
  // themselves and not from the status, so each service in it has an entry, which is what the `!`
  // below relies on.
  const services = Object.keys(checks) as GoogleService[]
  // One state other than "ok" is enough to show the sentence with the link for repairing. Without
  // any results, `every` gives true and the sentence stays away.
  const isAllOk = services.every((service) => checks[service]!.state === 'ok')
  return (
    <div role="status" className="mt-3">
      <dl className="grid w-fit grid-cols-[auto_auto] gap-x-6 gap-y-1">
        {services.map((service) => {
          const { state } = checks[service]!
          return (
            <div key={service} className="contents">
              <dt className="text-ink">{SERVICE_LABELS[service]}</dt>
              <dd className={classes(state === 'ok' ? 'text-muted' : 'text-accent')}>
                {CHECK_WORDS[language][state]}
              </dd>
            </div>
          )
        })}
      </dl>
      {!isAllOk && (
        <p className="mt-2 text-muted">
          {before}
          <LinkButton onClick={() => void setUpGoogle()}>{link}</LinkButton>
          {after}
        </p>
      )}
    </div>
  )
}

function ProxyRow() {
  const language = useLanguage()
  const { proxy, proxyHint, noProxy, badProxy } = TEXTS[language]
  // Uses `store` where the other cards use `change`, and hands its result back to the field. The
  // field also gets the text for a refused address, so a bad proxy is explained next to the input;
  // this card passes no problem of its own to the settings card.
  const { settings, store } = useSavedSettings(proxySetting)
  return (
    <SettingRow title={proxy} subtitle={proxyHint}>
      <SavedField
        label={proxy}
        value={settings?.proxy ?? ''}
        disabled={!settings}
        placeholder={noProxy}
        maxLength={200}
        refused={badProxy}
        onSave={(text) => store({ proxy: text })}
        className="w-60"
      />
    </SettingRow>
  )
}
