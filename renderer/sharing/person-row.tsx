/*
 * Renders one person in a list of who has something: the address, the state of the email, and the
 * actions that the caller allows. personState supplies the text and its tone, while the callbacks
 * decide which controls exist, so the same row is a plain report when none is given.
 */
import { Copy, MoreHorizontal, Send, UserMinus } from 'lucide-react'
import type { SharePerson } from '../../src/shared/contract/share.ts'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { Menu, MenuItem } from '../ui/overlays/menu.tsx'
import { Spinner } from '../ui/spinner.tsx'
import { personState } from './share-words.ts'

const TEXTS = {
  en: {
    // Names the address because the rows repeat the same buttons, which the shorter tooltip
    // couldn't tell apart.
    copyOf: (email: string) => `Copy the link of ${email}`,
    copy: "Copy this person's link",
    moreFor: (email: string) => `More for ${email}`,
    more: 'More',
    sendAgain: 'Send email again',
    remove: 'Remove',
  },
  zh: {
    copyOf: (email: string) => `复制 ${email} 的链接`,
    copy: '复制对方的链接',
    moreFor: (email: string) => `${email} 的更多操作`,
    more: '更多',
    sendAgain: '重新发送邮件',
    remove: '移除',
  },
}

interface PersonRowProps {
  person: SharePerson
  /** The address of the person for whom a request is running. */
  busy: string | null
  /** The notes were sent as an email, without a link. */
  emailOnly?: boolean
  /**
   * Leaving out a callback removes its control. Without both onResend and onRemove the whole menu
   * is gone.
   */
  onCopy?: () => void
  onResend?: () => void
  onRemove?: () => void
}

/**
 * The keys have to cover the tones that personState returns; a tone without an entry would leave
 * the text without a colour class.
 */
const TONES = { good: 'text-success', muted: 'text-muted', danger: 'text-danger' }

/** A person with whom something is shared, and whether the email has reached them. */
export function PersonRow({ person, busy, emailOnly, onCopy, onResend, onRemove }: PersonRowProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { text, tone } = personState(person, language, emailOnly)
  // The address identifies the row, so a request for one person shows the spinner and locks the
  // menu there alone. A value that is no address, such as the 'send' of the share dialog, matches
  // no row.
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
          label={texts.copyOf(person.email)}
          title={texts.copy}
          size="sm"
          icon={<Copy size={14} />}
          onClick={onCopy}
        />
      )}
      {(onResend || onRemove) && (
        <Menu
          trigger={
            <IconButton
              label={texts.moreFor(person.email)}
              title={texts.more}
              size="sm"
              icon={<MoreHorizontal size={14} />}
              disabled={isBusy}
            />
          }
        >
          {onResend && (
            <MenuItem icon={<Send size={14} />} onSelect={onResend}>
              {texts.sendAgain}
            </MenuItem>
          )}
          {onRemove && (
            <MenuItem icon={<UserMinus size={14} />} danger onSelect={onRemove}>
              {texts.remove}
            </MenuItem>
          )}
        </Menu>
      )}
    </li>
  )
}
