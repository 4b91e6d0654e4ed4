/*
 * Shows the setup steps and input fields of one tool and saves what the user types as its
 * credential. The typed values live in the component's state, and each render derives the
 * credential from them; while that is null, the save button is disabled. Submitting hands the
 * credential to ombrel.tools.saveCredential under the tool's vaultProvider, and refusalOf turns
 * the outcome into an error text or null. An error stays on screen with the dialog open, while
 * null closes it.
 */
import { Eye, EyeOff, Save } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { ombrel } from '../ombrel.ts'
import { AppIcon } from '../ui/app-icon.tsx'
import { focusAtOnce } from '../ui/behaviour/keep-focus.ts'
import { Button } from '../ui/button.tsx'
import { TextField } from '../ui/fields/field.tsx'
import { useLanguage } from '../ui/language.ts'
import { Dialog } from '../ui/overlays/dialog.tsx'
import type { ToolEntry } from './catalogue.ts'
import { type CredentialField, credentialOf, fieldsOf } from './credential-fields.ts'
import { refusalOf } from './refusal.ts'
import { SETUP_STEPS } from './setup-steps.ts'

const TEXTS = {
  en: {
    about: 'Credentials',
    notSaved: 'Save failed',
    saving: 'Saving…',
    save: 'Save & Connect',
    safe: 'Credentials are encrypted and stored securely.',
    steps: 'Setup steps:',
    hideAdvanced: 'Hide advanced',
    showAdvanced: 'Show advanced',
    hideValues: 'Hide values',
    showValues: 'Show values',
  },
  zh: {
    about: '登录凭证',
    notSaved: '没保存成',
    saving: '正在保存…',
    save: '保存并连接',
    safe: '凭证会加密后安全保存。',
    steps: '设置步骤：',
    hideAdvanced: '收起高级选项',
    showAdvanced: '显示高级选项',
    hideValues: '隐藏内容',
    showValues: '显示内容',
  },
}

interface KeyDialogProps {
  tool: ToolEntry
  /**
   * Called when the dialog is dismissed and also after a successful save. The dialog is rendered
   * as open for as long as it is mounted, so the owner has to stop rendering it here.
   */
  onClose: () => void
}

/** Asks for the key of a tool. What is typed here goes to the vault, and is forgotten when the dialog closes. */
export function KeyDialog({ tool, onClose }: KeyDialogProps) {
  // Links the submit button in the footer to the form, since the button stands outside the form
  // element.
  const form = useId()
  const language = useLanguage()
  const texts = TEXTS[language]
  // Holds the raw text by field key, spaces included; trimming is left to credentialOf, so it
  // doesn't disturb typing. It starts empty: a credential that is already stored is not loaded.
  const [values, setValues] = useState<Record<string, string>>({})
  // Controls only what is visible. Values typed into advanced fields stay in the state after these
  // are hidden again, and are still saved.
  const [hasAdvanced, setAdvanced] = useState(false)
  const [isReadable, setReadable] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // Undefined for a provider without steps. That leaves out the list and, for a tool without a
  // form, also makes fieldsOf call its field "API Key" in place of "Token".
  const steps = SETUP_STEPS[tool.vaultProvider!]?.[language]
  const fields = fieldsOf(tool, !!steps, language)
  const advanced = fields.filter((field) => field.isAdvanced)
  // The button and save both use this one value, so they can't disagree about whether the form is
  // complete.
  const credential = credentialOf(tool, values)

  // Passed to map for the basic and for the advanced fields, so `position` counts within each
  // list. The first advanced field therefore gets the focus ref as well, when the advanced fields
  // appear. A secret is a password input until the user asks to see the values, while a plain
  // field is readable from the start.
  const input = ({ key, label, placeholder, isPlain, help }: CredentialField, position: number) => (
    <TextField
      key={key}
      ref={position === 0 ? focusAtOnce : undefined}
      // Browsers would offer to remember what is in a password field.
      type={isPlain || isReadable ? 'text' : 'password'}
      autoComplete={isPlain ? 'off' : 'new-password'}
      spellCheck={false}
      label={label}
      placeholder={placeholder}
      hint={help}
      value={values[key] ?? ''}
      onChange={({ target }) => setValues({ ...values, [key]: target.value })}
      className="*:*:[input]:font-mono"
    />
  )

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page in place of the app's
    // view.
    event.preventDefault()
    // Checked here as well as at the button, so a submit that arrives during a save sends no
    // second request. It also narrows the credential to a string for the call below.
    if (credential === null || isSaving) return
    setSaving(true)
    setError(null)
    // Not awaited here: refusalOf awaits the promise inside its own try block, so a rejected
    // request and an answer that isn't ok both come back as a text to show.
    const request = ombrel.tools.saveCredential(tool.vaultProvider!, credential)
    const refusal = await refusalOf(request, texts.notSaved)
    // Runs before the outcome is looked at, so the dialog is usable again after a refusal too. The
    // typed values are kept, and the user can correct them and try again.
    setSaving(false)
    // Returning here skips onClose, which keeps the dialog open with the reason in its alert
    // paragraph.
    if (refusal) return setError(refusal)
    onClose()
  }

  return (
    <Dialog
      open
      onClose={onClose}
      busy={isSaving}
      title={tool.name}
      width="md"
      description={texts.about}
      icon={<AppIcon name={tool.name} logo={tool.logo} size={34} />}
      footer={
        <div className="grid w-full gap-2 text-center">
          <Button
            type="submit"
            form={form}
            variant="primary"
            icon={<Save size={14} />}
            busy={isSaving}
            disabled={credential === null}
          >
            {isSaving ? texts.saving : texts.save}
          </Button>
          <p className="text-sm text-muted">{texts.safe}</p>
        </div>
      }
    >
      <form id={form} autoComplete="off" onSubmit={(event) => void save(event)} className="grid gap-4">
        {steps && (
          <div>
            <h3 className="mb-1.5 text-sm font-medium text-ink">{texts.steps}</h3>
            <ol className="list-decimal space-y-1 pl-5 text-pretty text-muted select-text">
              {steps.map((step) => (
                <li key={step}>{step}</li>
              ))}
            </ol>
          </div>
        )}
        {fields.filter((field) => !field.isAdvanced).map(input)}
        {advanced.length > 0 && (
          <Button
            variant="quiet"
            size="sm"
            className="justify-self-start"
            onClick={() => setAdvanced(!hasAdvanced)}
          >
            {hasAdvanced ? texts.hideAdvanced : texts.showAdvanced}
          </Button>
        )}
        {hasAdvanced && advanced.map(input)}
        {fields.some((field) => !field.isPlain) && (
          <Button
            variant="quiet"
            size="sm"
            className="justify-self-start"
            icon={isReadable ? <EyeOff size={14} /> : <Eye size={14} />}
            onClick={() => setReadable(!isReadable)}
          >
            {isReadable ? texts.hideValues : texts.showValues}
          </Button>
        )}
        <p role="alert" className="text-accent wrap-anywhere select-text empty:hidden">
          {error}
        </p>
      </form>
    </Dialog>
  )
}
