/*
 * Shows the form that adds a tool server or edits a saved one. What is typed goes both to the
 * component's state and to a map outside the component, so a form that was unmounted halfway comes
 * back with its text. On submit, `mcpInputOf` turns the fields into a problem to show or an input
 * for `saveServer`. A successful save and Cancel both drop the draft and then call `onClose`,
 * while a refusal keeps the form open.
 */
import { type ChangeEvent, type KeyboardEvent, useState } from 'react'
import type { McpServerInfo } from '../../../src/shared/contract/mcp.ts'
import type { Texts } from '../../../src/shared/interface-language.ts'
import { focusAtOnce } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { TextArea, TextField } from '../../ui/fields/field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { type FormProblem, MCP_EMPTY_FORM, type McpServerForm, mcpFormOf, mcpInputOf } from './form-input.ts'
import { saveServer, useTask } from './known-servers.ts'

const TEXTS = {
  en: {
    // Serves twice: as the accessible name of the form and as the visible line above its fields.
    editing: (name: string) => `Editing ${name} — saved tokens show as dots; leave them to keep them.`,
    name: 'Name',
    namePlaceholder: 'Name, e.g. Linear',
    url: 'Server address',
    urlPlaceholder: 'Server address, e.g. https://mcp.example.com/mcp',
    token: 'API token',
    tokenPlaceholder: 'If the server gave you one (leave empty to sign in with your browser)',
    headers: 'Extra headers',
    headersPlaceholder: 'If the server needs them — one per line, e.g.\nX-Api-Key: abc123',
    or: '— or a local command —',
    command: 'Command',
    commandPlaceholder: 'Command, e.g. npx -y @modelcontextprotocol/server-filesystem ~/Documents',
    env: 'Keys the command needs',
    envPlaceholder: 'If any — one per line, e.g.\nLINEAR_API_KEY=abc123',
    add: 'Add and test',
    save: 'Save and test',
    saving: 'Saving…',
    cancel: 'Cancel',
  },
  zh: {
    editing: (name: string) => `正在编辑 ${name}——保存过的令牌显示为圆点，不动它们就会保留。`,
    name: '名称',
    namePlaceholder: '名称，例如 Linear',
    url: '服务器地址',
    urlPlaceholder: '服务器地址，例如 https://mcp.example.com/mcp',
    token: 'API 令牌',
    tokenPlaceholder: '如果服务器给了你令牌（留空则用浏览器登录）',
    headers: '额外的请求头',
    headersPlaceholder: '服务器需要时填写——每行一个，例如\nX-Api-Key: abc123',
    or: '——或者本地命令——',
    command: '命令',
    commandPlaceholder: '命令，例如 npx -y @modelcontextprotocol/server-filesystem ~/Documents',
    env: '命令需要的密钥',
    envPlaceholder: '需要时填写——每行一个，例如\nLINEAR_API_KEY=abc123',
    add: '添加并测试',
    save: '保存并测试',
    saving: '正在保存…',
    cancel: '取消',
  },
}

/**
 * The record is keyed by `FormProblem`, so a new problem without a text here fails the type check.
 */
const PROBLEMS: Texts<Record<FormProblem, string>> = {
  en: {
    name: 'Give the server a name.',
    place: 'Give either a server address or a command to run.',
    headers: 'Write each extra header on its own line as Name: value.',
    env: 'Write each environment entry on its own line as NAME=value.',
    mask: 'Leave the dots of a saved value as they are, or replace all of them.',
  },
  zh: {
    name: '请给服务器起个名称。',
    place: '请填写服务器地址，或要运行的命令。',
    headers: '额外的请求头每行写一个，格式为 Name: value。',
    env: '环境变量每行写一个，格式为 NAME=value。',
    mask: '保存过的值请保留全部圆点，或者整个替换。',
  },
}

interface ServerFormProps {
  /** The server to edit. Without one, the form adds a server. */
  saved?: McpServerInfo
  /**
   * Called after the draft is dropped, so a parent that then asks `isFormOpen` gets false.
   */
  onClose: () => void
}

/**
 * What was typed and not saved yet, by the id of the server, for when the user comes back from another screen. It may contain keys,
 * so it is never stored.
 */
const unsaved = new Map<string | undefined, McpServerForm>()

/** Whether the form for this server, or for a new one, was left in the middle. */
export const isFormOpen = (id?: string) => unsaved.has(id)
/**
 * Needed wherever a form ends for good. A draft that stays in the map makes the form open again
 * when its parent is next mounted.
 */
export const forgetForm = (id?: string) => unsaved.delete(id)

export function ServerForm({ saved, onClose }: ServerFormProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Read once, at mount. The first typed letter puts a draft into the map, and a fresh read on a
  // later render would then change the `ref` of the name field while the user types. A form that
  // comes back with a draft doesn't take the focus.
  const [isBack] = useState(() => isFormOpen(saved?.id))
  // A draft wins over the saved details. The initializer runs just at mount, so a reloaded `saved`
  // doesn't overwrite what is being typed.
  const [form, setForm] = useState(
    () => unsaved.get(saved?.id) ?? (saved ? mcpFormOf(saved) : MCP_EMPTY_FORM),
  )
  const [problem, setProblem] = useState<string | null>(null)
  // For a new server the id is undefined, and `useTask` then falls back to the id it keeps for new
  // ones.
  const task = useTask(saved?.id)
  const isSaving = task === 'save'
  // A quick check for the button, which is looser than `mcpInputOf`: the command "A=1" enables the
  // button, but holds no program to run and is then refused with 'place'.
  const hasPlace = form.url.trim() || form.command.trim()

  function close() {
    forgetForm(saved?.id)
    onClose()
  }

  async function save() {
    // `saved` is passed so that the token goes back under the header name that the server already
    // has, such as "authorization" in lower case.
    const input = mcpInputOf(form, saved)
    // A string is a problem, because an accepted input is an object. Nothing is sent in this case.
    if (typeof input === 'string') return setProblem(PROBLEMS[language][input])
    setProblem(null)
    // Null means saved. `saveServer` starts the test of an enabled server without waiting for it,
    // so the form can close at once and the row shows the result. This goes on even if the user
    // has left the screen meanwhile, and the draft in the map is still dropped.
    const refusal = await saveServer(input, saved?.id)
    if (refusal) setProblem(refusal)
    else close()
  }

  // Spread first into a field, so that props after it win: the token replaces `autoComplete` with
  // "new-password". The fields are read-only while saving, since text typed then would be lost
  // when the form closes.
  const field = (name: keyof McpServerForm) => ({
    value: form[name],
    spellCheck: false,
    autoComplete: 'off',
    autoCapitalize: 'off',
    autoCorrect: 'off',
    readOnly: isSaving,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
      // The message was about the text before this change.
      setProblem(null)
      // Builds on the draft in the map and not on `form`, which is as old as the last render. Two
      // changes before the next render would otherwise lose the first one. `form` is the base just
      // for the first change, when there is no draft yet.
      const typed = { ...(unsaved.get(saved?.id) ?? form), [name]: target.value }
      unsaved.set(saved?.id, typed)
      setForm(typed)
    },
  })

  return (
    <form
      aria-label={saved ? texts.editing(saved.name) : texts.add}
      className="my-3 grid gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault()
        void save()
      }}
    >
      {saved && <p className="text-sm text-muted">{texts.editing(saved.name)}</p>}
      <TextField
        {...field('name')}
        ref={isBack ? undefined : focusAtOnce}
        label={texts.name}
        placeholder={texts.namePlaceholder}
      />
      <TextField {...field('url')} inputMode="url" label={texts.url} placeholder={texts.urlPlaceholder} />
      {form.url.trim() ? (
        <>
          <TextField
            {...field('token')}
            type="password"
            autoComplete="new-password"
            // A saved token shows as dots. They are replaced as a whole.
            onFocus={({ target }) => target.select()}
            label={texts.token}
            placeholder={texts.tokenPlaceholder}
          />
          <TextArea
            {...field('headers')}
            rows={2}
            label={texts.headers}
            placeholder={texts.headersPlaceholder}
            className="*:[textarea]:font-mono"
          />
        </>
      ) : (
        <>
          <p className="text-center text-sm text-faint">{texts.or}</p>
          <TextArea
            {...field('command')}
            rows={1}
            onKeyDown={sendWithEnter}
            label={texts.command}
            placeholder={texts.commandPlaceholder}
            className="*:[textarea]:font-mono"
          />
          {form.command.trim() && (
            <TextArea
              {...field('env')}
              rows={2}
              label={texts.env}
              placeholder={texts.envPlaceholder}
              className="*:[textarea]:font-mono"
            />
          )}
        </>
      )}
      <p role="alert" className="text-danger wrap-anywhere empty:hidden">
        {problem}
      </p>
      <div className="flex gap-2">
        <Button
          type="submit"
          variant="primary"
          busy={isSaving}
          disabled={!!task || !form.name.trim() || !hasPlace}
        >
          {isSaving ? texts.saving : saved ? texts.save : texts.add}
        </Button>
        <Button disabled={isSaving} onClick={close}>
          {texts.cancel}
        </Button>
      </div>
    </form>
  )
}

/** A command may be long, so it has a field with several lines. It is still one line. */
function sendWithEnter(event: KeyboardEvent<HTMLTextAreaElement>) {
  // Shift+Enter keeps its usual effect and adds a line.
  if (event.key !== 'Enter' || event.shiftKey) return
  // Keeps Enter from adding a line to the command. The click below relies on the field standing
  // inside a form with a submit button.
  event.preventDefault()
  // Unlike `requestSubmit`, this does nothing while the button is disabled.
  event.currentTarget.form!.querySelector<HTMLButtonElement>('[type=submit]')!.click()
}
