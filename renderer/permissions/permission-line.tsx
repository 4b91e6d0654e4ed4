/*
 * Draws one permission as a list item: an icon, a title with an explanation, and either a chip
 * once it is granted or a button to get it. It keeps no state of its own. The row supplies the
 * texts and the kind of button, while the parent says whether a request is running and handles the
 * presses.
 */
import { AudioLines, Check, Globe, Keyboard, type LucideIcon, Mic, Monitor, Users } from 'lucide-react'
import { useId } from 'react'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import type { PermissionRow } from './permission-rows.ts'
import { TEXTS } from './permission-texts.ts'

/**
 * Typed by the row ids, so a new kind of row doesn't compile until it has an icon here.
 */
const ICONS: Record<PermissionRow['id'], LucideIcon> = {
  mic: Mic,
  calls: AudioLines,
  input: Keyboard,
  speakers: Users,
  slides: Monitor,
  browsers: Globe,
}

interface PermissionLineProps extends PermissionRow {
  isRunning: boolean
  isDisabled: boolean
  isSkipped?: boolean
  /**
   * Called for both kinds of button; the component doesn't distinguish between asking and opening
   * the settings.
   */
  onPress: () => void
  /** Set if the user may skip this permission for now. */
  onSkip?: () => void
}

export function PermissionLine({
  id,
  title,
  subtitle,
  hint,
  granted,
  cta,
  optional,
  isRunning,
  isDisabled,
  isSkipped,
  onPress,
  onSkip,
}: PermissionLineProps) {
  const texts = TEXTS[useLanguage()]
  const Icon = granted ? Check : ICONS[id]
  // Only a permission that is neither optional nor skipped gets the primary button. A skipped one
  // is also given the quiet tone.
  const isUrgent = !optional && !isSkipped
  // The buttons say only what they do, so both point to the title through this id. A screen reader
  // can then tell which permission a button belongs to.
  const titleId = useId()
  return (
    <li className="flex items-center gap-3">
      <span
        className={classes(
          'grid size-9 shrink-0 place-items-center rounded-lg',
          granted ? 'bg-success/12 text-success' : 'bg-ink/6 text-muted',
        )}
      >
        <Icon size={17} aria-hidden />
      </span>
      <div className="min-w-0 flex-1">
        <p className="font-medium text-ink">
          <span id={titleId}>{title}</span>
          {optional && <span className="ml-1.5 text-xs font-normal text-faint">{texts.optional}</span>}
        </p>
        <p className={classes('text-sm text-pretty', hint && !granted ? 'text-ink' : 'text-muted')}>
          {(!granted && hint) || subtitle}
          {onSkip && !granted && (
            <>
              {' · '}
              <button
                type="button"
                aria-describedby={titleId}
                onClick={onSkip}
                className="underline underline-offset-2 hover:text-ink"
              >
                {texts.later}
              </button>
            </>
          )}
        </p>
      </div>
      {granted ? (
        <Chip tone="success">{texts.allowed}</Chip>
      ) : (
        <Button
          size="sm"
          variant={isUrgent ? 'primary' : 'secondary'}
          busy={isRunning}
          disabled={isDisabled}
          aria-describedby={titleId}
          onClick={onPress}
          tone={isSkipped ? 'quiet' : undefined}
        >
          {isRunning ? texts.asking : texts.buttons[cta]}
        </Button>
      )}
    </li>
  )
}
