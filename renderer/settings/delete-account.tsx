/*
 * Offers a signed-in user the deletion of the account and spells out what is lost, including the
 * place in a team. The request runs only after the confirming step, and its failure is shown below
 * the row. After a success, the local state is marked as signed out, and then either the start
 * screen is shown or the connection is refreshed, depending on whether the app is about to
 * restart.
 */
import { useState } from 'react'
import type { AccountRequests } from '../../src/shared/contract/account.ts'
import type { TeamView } from '../../src/shared/contract/team.ts'
import { friendlyError } from '../app/error-text.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { useKnownTeam } from '../team/known-team.ts'
import { ConfirmRow } from '../ui/confirm-row.tsx'
import { useLanguage } from '../ui/language.ts'
import { THIS_MAC } from '../ui/machine.ts'
import { SettingRow } from '../ui/setting-row.tsx'

/**
 * The result type of the request, reused so that a thrown error can be turned into the same shape
 * as an answer that reports a failure.
 */
type Answer = ReturnType<AccountRequests['account:delete']>

const TEXTS = {
  en: {
    title: 'Delete my account',
    lost: (email?: string) =>
      `Removes your Ombrel account${email ? ` (${email})` : ''}: links you shared, meetings waiting for ${THIS_MAC.en} from your iPhone, and the sign-in itself. Everything already on ${THIS_MAC.en} — meetings, knowledge, memory — stays in ~/.ombrel. This can't be undone.`,
    place: (team: string) => `You also lose your place in ${team}.`,
    lastAdmin: (team: string) =>
      `You also lose your place in ${team}, which then has no admin — make someone else an admin first.`,
    ask: 'Delete my account…',
    confirm: 'Yes, delete my account',
    running: 'Deleting…',
    keep: 'Keep it',
    done: `Your account is deleted. Your files are still on ${THIS_MAC.en}.`,
    later: 'Try again in a moment.',
  },
  zh: {
    title: '删除我的账号',
    lost: (email?: string) =>
      `删除你的 Ombrel 账号${email ? `（${email}）` : ''}：你分享过的链接、iPhone 上等着传到${THIS_MAC.zh}的会议，以及登录本身。已经在${THIS_MAC.zh}上的一切——会议、知识、记忆——都留在 ~/.ombrel。此操作无法撤销。`,
    place: (team: string) => `你也会退出 ${team}。`,
    lastAdmin: (team: string) => `你也会退出 ${team}，它将没有管理员——请先把另一位成员设为管理员。`,
    ask: '删除我的账号…',
    confirm: '是的，删除我的账号',
    running: '正在删除…',
    keep: '保留',
    done: `你的账号已删除。文件仍在${THIS_MAC.zh}上。`,
    later: '请稍后再试。',
  },
}

export function DeleteAccount() {
  const texts = TEXTS[useLanguage()]
  const { signedIn, email } = useApp((app) => app.identity)
  const view = useKnownTeam((known) => known.view)
  // Stays empty when no team is known. Otherwise the key picks one of the two sentences, and the
  // last admin gets the one that asks to appoint another admin first. This is only a warning: the
  // button stays usable.
  const teamToo = view?.team ? texts[isLastAdmin(view) ? 'lastAdmin' : 'place'](view.team.name) : ''
  const [problem, setProblem] = useState<string | null>(null)
  // This has to stay below the hooks above, because React needs the same hooks in the same order
  // on every render, also when the user signs out while the row is mounted.
  if (!signedIn) return null

  // Tells the confirming row through its result whether the deletion worked. A rejected request
  // becomes an answer with `ok: false`, so both kinds of failure take the same path: they set the
  // problem, return false and leave the sign-in state alone.
  async function remove(): Promise<boolean> {
    setProblem(null)
    const answer = await ombrel.account
      .deleteAccount()
      .catch((error): Answer => ({ ok: false, message: friendlyError(error, texts.later) }))
    if (!answer.ok) {
      setProblem(answer.message || texts.later)
      return false
    }
    showActionToast(texts.done)
    // Reads the store at this moment instead of using a value from the render, since the request
    // may have taken a while.
    const app = useApp.getState()
    app.markSignedOut()
    // Ombrel restarts now, which would interrupt a new sign-in. So the start screen shows instead of the one for signing in.
    if (answer.relaunching) useApp.setState({ startupComplete: false })
    else await app.refreshConnection()
    return true
  }

  return (
    <SettingRow
      title={texts.title}
      subtitle={`${texts.lost(email)} ${teamToo}`}
      below={
        <div className="mt-3">
          <ConfirmRow
            ask={texts.ask}
            confirm={texts.confirm}
            running={texts.running}
            keep={texts.keep}
            onConfirm={remove}
            onClose={() => setProblem(null)}
          />
          <p role="alert" className="mt-2 text-right text-danger empty:hidden">
            {problem}
          </p>
        </div>
      }
    />
  )
}

/** Whether the user is the only admin. Returns false for a large team, of which only the first members are known here. */
function isLastAdmin({ me, members = [], members_more }: TeamView): boolean {
  const admins = members.filter(({ role }) => role === 'admin')
  // A team of one is left out because there is nobody to promote. With three members of whom only
  // the user is an admin, the result is true; with a second admin, or with the user alone, it is
  // false.
  return me?.role === 'admin' && !members_more && members.length > 1 && admins.length === 1
}
