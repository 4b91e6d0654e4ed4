/*
 * Draws the account button, with the menu that opens above it. Its state comes from the app's
 * store: who is signed in, whether the local service can be reached, and how far an update has
 * come. The button sums this up in a letter, a dot and a line of text, and the menu offers what
 * can be done about it. When it mounts, it also reads the assistant's settings again and shows a
 * notice about a switch of account, if one is waiting.
 */
import { ChevronUp, CircleQuestionMark, LogIn, LogOut, RefreshCw, Settings } from 'lucide-react'
import { useEffect } from 'react'
import { assistantSettings, useCallName } from '../app/assistant-settings.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { Menu, MenuItem, MenuLabel, MenuSeparator } from '../ui/overlays/menu.tsx'
import { logOut, signIn } from './sign-in-and-out.ts'
import { UpdateCard } from './update-card.tsx'

const TEXTS = {
  en: {
    menu: 'Account menu',
    hasUpdate: ' — update ready',
    signedOut: 'Signed out',
    offline: 'Offline',
    update: 'Restart to update',
    tools: 'Tools & agents',
    help: 'Get help',
    logOut: 'Log out',
    signIn: 'Sign in',
  },
  zh: {
    menu: '账号菜单',
    hasUpdate: '——有更新',
    signedOut: '未登录',
    offline: '离线',
    update: '重启以更新',
    tools: '工具与 Agent',
    help: '获取帮助',
    logOut: '退出登录',
    signIn: '登录',
  },
}

/**
 * The email and `signedIn` are used for different things: the email decides the name, the letter
 * and the heading of the menu, while `signedIn` decides whether the last item logs out or signs
 * in.
 */
export function AccountMenu() {
  const texts = TEXTS[useLanguage()]
  const { signedIn, email } = useApp((app) => app.identity)
  const isReachable = useApp((app) => app.localService.reachable)
  const update = useApp((app) => app.update)
  const setToolsOpen = useApp((app) => app.setToolsOpen)
  const callName = useCallName()
  // Both phases count as an update to show, in the button, in its hidden label and as a card in
  // the menu. In any other phase, or without an update, all three are left out.
  const hasUpdate = update?.phase === 'ready' || update?.phase === 'staging'

  // The empty list of dependencies makes this run once per mount, so a new sign-in is covered only
  // if it mounts the menu again.
  useEffect(() => {
    // Another account has other settings, so they are loaded again after each sign-in.
    void assistantSettings.read()
    // An empty notice shows nothing. The second handler drops a failed request on purpose, as the
    // menu works without the notice, and it keeps the failure from surfacing as an unhandled
    // rejection.
    ombrel.account.takeSwitchNotice().then(
      (notice) => notice && showActionToast(notice, 'warning'),
      () => {},
    )
  }, [])

  // With an email, the button shows the user's chosen name or else the email, even while the
  // service can't be reached, when only the dot turns grey. Without one, it says "Signed out" or
  // "Offline", and a null email gives the letter "S".
  return (
    <Menu
      side="top"
      align="start"
      className="w-62"
      trigger={
        <button
          type="button"
          title={texts.menu}
          className="group mt-auto flex min-h-11 items-center gap-2.5 rounded-md px-2 py-1.5 text-left max-sm:justify-center transition-colors hover:bg-ink/5 data-[state=open]:bg-ink/5"
        >
          <span className="sr-only">
            {texts.menu}
            {hasUpdate && texts.hasUpdate}
          </span>
          <span
            aria-hidden
            className="relative grid size-7 shrink-0 place-items-center rounded-full bg-ink/10 text-sm font-semibold text-ink"
          >
            {(email ?? 'S').charAt(0).toUpperCase()}
            <span
              className={classes(
                'absolute -right-px -bottom-px size-2.25 rounded-full border-2 border-canvas',
                isReachable ? 'bg-success' : 'bg-faint',
              )}
            />
          </span>
          <span className="min-w-0 flex-1 max-sm:hidden">
            <span className="block truncate">
              {email ? callName || email : isReachable ? texts.signedOut : texts.offline}
            </span>
            {hasUpdate && (
              <span className="flex items-center gap-1 text-xs text-accent">
                <RefreshCw size={11} aria-hidden /> {texts.update}
              </span>
            )}
          </span>
          <ChevronUp
            size={14}
            aria-hidden
            className="shrink-0 rotate-180 text-faint transition-transform group-data-[state=open]:rotate-0 max-sm:hidden"
          />
        </button>
      }
    >
      {email && <MenuLabel>{email}</MenuLabel>}
      {hasUpdate && <UpdateCard update={update} />}
      <MenuItem icon={<Settings size={15} />} onSelect={() => setToolsOpen(true)}>
        {texts.tools}
      </MenuItem>
      <MenuItem icon={<CircleQuestionMark size={15} />} onSelect={() => void ombrel.tools.openWeb('/help')}>
        {texts.help}
      </MenuItem>
      <MenuSeparator />
      {signedIn ? (
        <MenuItem icon={<LogOut size={15} />} onSelect={logOut}>
          {texts.logOut}
        </MenuItem>
      ) : (
        <MenuItem icon={<LogIn size={15} />} onSelect={signIn}>
          {texts.signIn}
        </MenuItem>
      )}
    </Menu>
  )
}
