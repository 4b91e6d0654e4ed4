/*
 * Shows one tool server as a row: its name and state, its address or command, its buttons, and a
 * note or the edit form below. The row itself remembers whether it is being edited or asks about
 * removal. The running task and the last result come from the shared store under the server's id,
 * so the buttons and the note agree without passing anything to each other. A click starts an
 * action of that store, and its progress and outcome come back through `useTask` and
 * `useActivity`.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import type { McpServerInfo, McpTestResult } from '../../../src/shared/contract/mcp.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { ConfirmQuestion } from '../../ui/confirm-row.tsx'
import { Toggle } from '../../ui/fields/toggle.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { THIS_MAC } from '../../ui/machine.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { formatCommandLine } from './command-line.ts'
import {
  removeServer,
  setServerEnabled,
  signInToServer,
  signOutOfServer,
  testServer,
  useActivity,
  useTask,
} from './known-servers.ts'
import { forgetForm, isFormOpen, ServerForm } from './server-form.tsx'

/**
 * How many tools the note names at most. The count before the names still covers all of them.
 */
const NAMED_TOOLS = 8

const TEXTS = {
  en: {
    off: 'off',
    locked: 'needs details',
    tools: (count: number) => (count === 1 ? '1 tool' : `${count} tools`),
    signedOut: 'not signed in',
    idle: 'idle',
    signIn: 'Sign in',
    signOut: 'Sign out',
    test: 'Test',
    testing: 'Testing…',
    edit: 'Edit',
    remove: 'Remove',
    // The accessible name of a button includes the server, because the rows have buttons with the
    // same labels.
    act: (action: string, name: string) => `${action}: ${name}`,
    use: (name: string) => `Use ${name}`,
    consequence: 'Ombrel forgets its address, its keys and your sign-in.',
    confirm: 'Yes, remove',
    keep: 'Keep',
    waiting: 'Waiting for you to finish signing in, in your browser…',
    cancel: 'Cancel',
    unreadable: `The saved details could not be read on ${THIS_MAC.en}. Choose Edit and enter them again.`,
    // With no names the colon goes too: a server without tools gives "Connected · 0 tools".
    connected: (tools: string, names: string) => `Connected · ${tools}${names && `: ${names}`}`,
    failed: 'That did not work — try again.',
  },
  zh: {
    off: '已关闭',
    locked: '需要重新填写',
    tools: (count: number) => `${count} 个工具`,
    signedOut: '未登录',
    idle: '空闲',
    signIn: '登录',
    signOut: '退出登录',
    test: '测试',
    testing: '正在测试…',
    edit: '编辑',
    remove: '移除',
    act: (action: string, name: string) => `${action}：${name}`,
    use: (name: string) => `使用 ${name}`,
    consequence: 'Ombrel 会忘记它的地址、密钥和你的登录。',
    confirm: '移除',
    keep: '保留',
    waiting: '正在等你在浏览器里完成登录…',
    cancel: '取消',
    unreadable: `在${THIS_MAC.zh}上读不出保存的内容。请点「编辑」重新填写。`,
    connected: (tools: string, names: string) => `已连接 · ${tools}${names && `：${names}`}`,
    failed: '没有成功——请再试一次。',
  },
}

export function ServerRow({ server }: { server: McpServerInfo }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // A draft that was left in the middle opens the form again when the row is mounted. After that,
  // just the buttons of the row and the form change this.
  const [isEditing, setEditing] = useState(() => isFormOpen(server.id))
  const [isRemoving, setRemoving] = useState(false)
  const { name, url, command = '', args } = server
  // An address goes before a command. A server that has neither, such as one whose details can't
  // be read, gets an empty string and so no subtitle.
  const place = url ?? (command && formatCommandLine(command, args))
  return (
    <SettingRow
      title={
        <>
          {name} <span className="text-sm font-normal text-muted">{stateOf(server, language)}</span>
        </>
      }
      subtitle={
        place && (
          <span title={place} className="line-clamp-1 font-mono break-all select-text">
            {place}
          </span>
        )
      }
      below={
        <>
          {isRemoving ? (
            <p role="status" className="mt-1.5 text-sm text-muted">
              {texts.consequence}
            </p>
          ) : (
            <Note server={server} />
          )}
          {isEditing && <ServerForm saved={server} onClose={() => setEditing(false)} />}
        </>
      }
    >
      {isRemoving ? (
        <ConfirmQuestion
          ask={texts.act(texts.remove, name)}
          shortAsk={texts.remove}
          confirm={texts.confirm}
          keep={texts.keep}
          onConfirm={() => {
            // The draft may contain keys, and would otherwise stay in the map under the id of a
            // server that is gone.
            forgetForm(server.id)
            return removeServer(server)
          }}
          onClose={() => setRemoving(false)}
        />
      ) : (
        <Controls server={server} onEdit={() => setEditing(true)} onRemove={() => setRemoving(true)} />
      )}
    </SettingRow>
  )
}

/**
 * Picks the one state shown beside the name.
 */
function stateOf(
  { enabled, locked, connected, toolCount = 0, auth }: McpServerInfo,
  language: InterfaceLanguage,
) {
  const texts = TEXTS[language]
  // The order decides when several hold: a server that is switched off says so even if it is
  // locked, and a locked one asks for its details before anything is said about its connection or
  // sign-in. An enabled, connected server with no `toolCount` shows "0 tools".
  if (!enabled) return texts.off
  if (locked) return texts.locked
  if (connected) return texts.tools(toolCount)
  return auth === 'needs-sign-in' ? texts.signedOut : texts.idle
}

interface ControlsProps {
  server: McpServerInfo
  /**
   * Opens the form and changes nothing yet.
   */
  onEdit: () => void
  /**
   * Opens the question. The removal itself starts when the user confirms.
   */
  onRemove: () => void
}

/**
 * The buttons of a row. Which ones appear depends on the saved server, and which ones can be
 * pressed depends on what runs now.
 */
function Controls({ server, onEdit, onRemove }: ControlsProps) {
  const texts = TEXTS[useLanguage()]
  const { id, name, url, enabled, locked, auth } = server
  const task = useTask(id)
  // The core waits for one sign-in at a time, and a new one would end it.
  const isAnySigningIn = useActivity(({ running }) => Object.values(running).includes('signIn'))
  // Signing in needs an address, so a local command never offers it, nor does a server whose
  // details can't be read. During the sign-in the button goes away, and the note offers Cancel
  // instead.
  const needsSignIn = url && !locked && auth === 'needs-sign-in' && task !== 'signIn'
  // A running task of this server disables a button unless the caller says otherwise. Edit passes
  // false and stays usable during a test, and Sign in also waits for the sign-in of any other
  // server.
  const button = (label: string, onClick: () => void, isDisabled = !!task) => (
    <Button size="sm" disabled={isDisabled} aria-label={texts.act(label, name)} onClick={onClick}>
      {label}
    </Button>
  )
  return (
    <div className="flex max-w-full flex-wrap items-center gap-1.5">
      {needsSignIn && button(texts.signIn, () => void signInToServer(id), !!task || isAnySigningIn)}
      {auth === 'signed-in' && button(texts.signOut, () => void signOutOfServer(server))}
      {task === 'test' ? (
        <Button size="sm" busy>
          {texts.testing}
        </Button>
      ) : (
        !locked && button(texts.test, () => void testServer(id))
      )}
      {button(texts.edit, onEdit, false)}
      <Toggle
        label={texts.use(name)}
        checked={enabled}
        onChange={(isOn) => void setServerEnabled(server, isOn)}
        className="ml-1"
      />
      <IconButton
        label={texts.act(texts.remove, name)}
        title={texts.remove}
        size="sm"
        icon={<X size={14} />}
        disabled={task === 'signIn'}
        onClick={onRemove}
      />
    </div>
  )
}

/** Says what the server needs from the user now, or what the last test has found. */
function Note({ server }: { server: McpServerInfo }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { id, locked, lastError } = server
  const task = useTask(id)
  const result = useActivity(({ results }) => results[id])
  // Comes before any result, because the user has to act in the browser now and needs the way to
  // cancel here.
  if (task === 'signIn') {
    return (
      <p role="status" className="mt-1.5 text-sm text-muted">
        {texts.waiting}{' '}
        <LinkButton onClick={() => void ombrel.mcp.cancelSignIn().catch(() => {})}>{texts.cancel}</LinkButton>
      </p>
    )
  }
  // A result in the store is newer than what came with the server, so it wins. Saving or changing
  // the server clears it, and the note falls back to the locked text or `lastError`. When there is
  // none of these, the paragraph is empty and its `empty:hidden` class hides it. Without a
  // successful result the text has the colour of an error.
  const text = result ? resultText(result, language) : locked ? texts.unreadable : lastError
  return (
    <p
      role="status"
      className={classes(
        'mt-1.5 text-sm wrap-anywhere select-text empty:hidden',
        result?.ok ? 'text-muted' : 'text-danger',
      )}
    >
      {text}
    </p>
  )
}

function resultText(result: McpTestResult, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  // `||` also replaces an empty error, which would leave the user with no message at all.
  if (!result.ok) return result.error || texts.failed
  const names = result.tools.slice(0, NAMED_TOOLS).map((tool) => tool.name)
  // With 10 tools the list is eight names and "…", after the text "10 tools". With exactly 8 there
  // is no "…".
  if (result.tools.length > NAMED_TOOLS) names.push('…')
  return texts.connected(texts.tools(result.tools.length), names.join(', '))
}
