import type { CalendarSource } from '../../../src/shared/contract/calendar.ts'
import { CALENDAR_NAMES } from '../../../src/shared/linked-calendars.ts'
import { AppIcon } from '../../app/app-icon.tsx'
import { Chip } from '../../ui/chip.tsx'
import { LinkButton } from '../../ui/link-button.tsx'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { chooseCalendar } from './calendar.ts'

interface Provider {
  name: string
  caption: string
  /** Missing for a calendar that Ombrel can't read yet. */
  source?: CalendarSource
}

const PROVIDERS: Provider[] = [
  {
    name: CALENDAR_NAMES.apple,
    caption: "Recommended · reads every account in your Mac's Calendar app (Google, Exchange/Teams included)",
    source: 'apple',
  },
  {
    name: CALENDAR_NAMES.google,
    caption: 'Through your own Google project — set up once in Chat, stays on this Mac',
    source: 'google',
  },
  {
    name: 'Microsoft / Teams',
    caption: 'Coming soon — or add the account to Apple Calendar and link that instead',
  },
]

interface ProviderPickerProps {
  /** The calendar that is linked now. */
  source: CalendarSource
  open: boolean
  onClose: () => void
}

export function ProviderPicker({ source, open, onClose }: ProviderPickerProps) {
  const pick = (chosen: CalendarSource) => {
    onClose()
    void chooseCalendar(chosen)
  }
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title="Link your calendar"
      description="Upcoming meetings, right above the list."
    >
      <ul className="grid gap-2">
        {PROVIDERS.map((provider) => (
          <ProviderRow
            key={provider.name}
            provider={provider}
            isLinked={provider.source === source}
            onPick={pick}
          />
        ))}
      </ul>
      {source !== 'off' && (
        <p className="mt-4 text-center text-muted">
          <LinkButton onClick={() => pick('off')}>Unlink calendar</LinkButton>
        </p>
      )}
    </Dialog>
  )
}

interface ProviderRowProps {
  provider: Provider
  isLinked: boolean
  onPick: (source: CalendarSource) => void
}

function ProviderRow({ provider: { name, caption, source }, isLinked, onPick }: ProviderRowProps) {
  return (
    <li>
      <button
        type="button"
        disabled={!source}
        onClick={() => source && onPick(source)}
        className="flex w-full items-center gap-3 rounded-lg border border-line bg-card p-3 text-left shadow-card transition-colors enabled:hover:bg-ink/4 disabled:opacity-55"
      >
        <span aria-hidden>
          <AppIcon name={name} size={32} />
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2 font-medium text-ink">
            {name}
            {isLinked && <Chip tone="success">linked</Chip>}
          </span>
          <span className="block text-sm text-muted">{caption}</span>
        </span>
      </button>
    </li>
  )
}
