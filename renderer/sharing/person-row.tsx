import { Copy, MoreHorizontal, Send, UserMinus } from 'lucide-react'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { Menu, MenuItem } from '../ui/overlays/menu.tsx'
import { Spinner } from '../ui/spinner.tsx'
import { personState, type SharePerson } from './share-form.ts'

interface PersonRowProps {
  person: SharePerson
  /** The address of the person for whom a request is running. */
  busy: string | null
  /** The notes were sent as an e-mail, without a link. */
  emailOnly?: boolean
  onCopy?: () => void
  onResend?: () => void
  onRemove?: () => void
}

const TONES = { good: 'text-success', muted: 'text-muted', danger: 'text-danger' }

/** A person with whom something is shared, and whether the e-mail has reached them. */
export function PersonRow({ person, busy, emailOnly, onCopy, onResend, onRemove }: PersonRowProps) {
  const { text, tone } = personState(person, emailOnly)
  const isBusy = busy === person.email
  return (
    <li className="flex min-h-10 items-center gap-1 py-1">
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere text-ink">{person.email}</p>
        <p className={classes('text-sm wrap-anywhere', TONES[tone])}>{text}</p>
      </div>
      {isBusy && <Spinner />}
      {onCopy && (
        <IconButton
          label={`Copy the link of ${person.email}`}
          title="Copy this person's link"
          size="sm"
          icon={<Copy size={14} />}
          onClick={onCopy}
        />
      )}
      {(onResend || onRemove) && (
        <Menu
          trigger={
            <IconButton
              label={`More for ${person.email}`}
              title="More"
              size="sm"
              icon={<MoreHorizontal size={14} />}
              disabled={isBusy}
            />
          }
        >
          {onResend && (
            <MenuItem icon={<Send size={14} />} onSelect={onResend}>
              Send email again
            </MenuItem>
          )}
          {onRemove && (
            <MenuItem icon={<UserMinus size={14} />} danger onSelect={onRemove}>
              Remove
            </MenuItem>
          )}
        </Menu>
      )}
    </li>
  )
}
