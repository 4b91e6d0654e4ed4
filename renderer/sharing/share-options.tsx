import { useStore } from 'zustand'
import type { ShareTarget } from '../../src/shared/contract/sharing.ts'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { TextArea, TextField } from '../ui/fields/field.tsx'
import { Select } from '../ui/fields/select.tsx'
import { expiryChoices, type ShareForm } from './share-form.ts'

interface ShareOptionsProps {
  form: ShareForm
  kind: ShareTarget['kind']
}

/** The options of a share, such as when its link expires. Notes that were sent by e-mail have no link, so they have fewer. */
export function ShareOptions({ form, kind }: ShareOptionsProps) {
  const { setState } = form.store
  const { record, senderName, message, requireVerify, expiry, includeNotes, includeTranscript } = useStore(
    form.store,
  )
  const isLink = !record?.notesEmail
  return (
    <div className="grid grid-cols-1 gap-4">
      <TextField
        label="Your name"
        placeholder="How the email introduces you"
        value={senderName ?? ''}
        onChange={(event) => form.writeName(event.target.value)}
      />
      <TextArea
        label="A note (optional)"
        placeholder="Goes in the email and at the top of the page"
        rows={2}
        value={message ?? record?.message ?? ''}
        onChange={(event) => form.writeMessage(event.target.value)}
      />
      {isLink && kind === 'meeting' && (
        <fieldset>
          <legend className="text-sm font-medium text-ink">What goes</legend>
          <p className="mt-0.5 mb-1 text-sm text-muted">
            Summary, action items and follow-ups always.
            {record && ' Everybody who has it gets the same.'}
          </p>
          <CheckBox checked={includeNotes} onChange={(isOn) => setState({ includeNotes: isOn })}>
            My notes
          </CheckBox>
          <CheckBox checked={includeTranscript} onChange={(isOn) => setState({ includeTranscript: isOn })}>
            Full transcript{' '}
            <span className="text-muted">— other people's words too; off unless you need it</span>
          </CheckBox>
        </fieldset>
      )}
      {isLink && (
        <div>
          <CheckBox
            checked={requireVerify ?? record?.requireVerify ?? false}
            onChange={(isOn) => setState({ requireVerify: isOn })}
          >
            Ask them to confirm their email before opening
          </CheckBox>
          <div className="mt-1 flex items-center gap-1">
            <span aria-hidden>Link expires</span>
            <Select
              label="Link expires"
              quiet
              value={expiry ?? (record?.expiresAt ? 'keep' : 'never')}
              options={expiryChoices(record)}
              onChange={(next) => setState({ expiry: next })}
            />
          </div>
        </div>
      )}
    </div>
  )
}
