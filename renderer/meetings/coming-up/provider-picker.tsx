/*
 * Shows a dialog with a row for each calendar that can be linked, and a link that unlinks the
 * current one. A click in either place goes through the same function, which closes the dialog and
 * passes the choice to the calendar store. Nothing about the choice is kept here: the linked
 * calendar comes in as a prop and decides which row has the chip.
 */
import type { CalendarSource } from '../../../src/shared/contract/calendar.ts'
import type { Texts } from '../../../src/shared/interface-language.ts'
import { CALENDAR_NAMES } from '../../../src/shared/linked-calendars.ts'
import { AppIcon } from '../../ui/app-icon.tsx'
import { Chip } from '../../ui/chip.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { isMac, THIS_MAC } from '../../ui/machine.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { PlainButton } from '../../ui/plain-button.tsx'
import { chooseCalendar } from './linked-calendar.ts'

interface Provider {
  name: Texts
  caption: Texts
  /** Missing for a calendar that Ombrel can't read yet. */
  source?: CalendarSource
}

/**
 * The rows appear in this order. The English name is also the React key and the name given to the
 * icon, so it has to be unique. An entry without a `source` gets a disabled row.
 */
const PROVIDERS: Provider[] = [
  {
    name: CALENDAR_NAMES.apple,
    caption: isMac
      ? {
          en: "Recommended · reads every account in your Mac's Calendar app (Google, Exchange/Teams included)",
          zh: '推荐 · 读取 Mac 上「日历」应用里的所有账号（包括 Google、Exchange/Teams）',
        }
      : { en: 'Recommended', zh: '推荐' },
    source: 'apple',
  },
  {
    name: CALENDAR_NAMES.google,
    caption: {
      en: `Set up once in Chat; the sign-in stays on ${THIS_MAC.en}`,
      zh: `在聊天里设置一次，登录信息只留在${THIS_MAC.zh}上`,
    },
    source: 'google',
  },
  {
    name: { en: 'Microsoft / Teams', zh: 'Microsoft / Teams' },
    caption: isMac
      ? {
          en: 'Coming soon — or add the account to Apple Calendar and link that instead',
          zh: '即将支持——也可以把账号加到苹果日历，再关联它',
        }
      : { en: 'Coming soon', zh: '即将支持' },
  },
]

const TEXTS = {
  en: {
    title: 'Link your calendar',
    intro: 'Upcoming meetings, right above the list.',
    unlink: 'Unlink calendar',
    linked: 'linked',
  },
  zh: {
    title: '关联日历',
    intro: '接下来的会议，就显示在列表上方。',
    unlink: '取消关联',
    linked: '已关联',
  },
}

interface ProviderPickerProps {
  /** The calendar that is linked now. */
  source: CalendarSource
  open: boolean
  onClose: () => void
}

export function ProviderPicker({ source, open, onClose }: ProviderPickerProps) {
  const { title, intro, unlink } = TEXTS[useLanguage()]
  // Closes the dialog without waiting for the choice to be stored. `chooseCalendar` changes the
  // store at once, and if saving fails it restores the former calendar and shows a toast, so no
  // error has to be shown here. Picking the linked calendar again clears its events and reads them
  // anew.
  const pick = (chosen: CalendarSource) => {
    onClose()
    void chooseCalendar(chosen)
  }
  return (
    <Dialog open={open} onClose={onClose} title={title} description={intro}>
      <ul className="grid gap-2">
        {PROVIDERS.map((provider) => (
          <ProviderRow
            key={provider.name.en}
            provider={provider}
            isLinked={provider.source === source}
            onPick={pick}
          />
        ))}
      </ul>
      {source !== 'off' && (
        <p className="mt-4 text-center text-muted">
          <LinkButton onClick={() => pick('off')}>{unlink}</LinkButton>
        </p>
      )}
    </Dialog>
  )
}

interface ProviderRowProps {
  provider: Provider
  /**
   * False in every row while the source is "off", which no provider has. It is also false for a
   * provider without a source, since undefined never equals the linked one.
   */
  isLinked: boolean
  onPick: (source: CalendarSource) => void
}

function ProviderRow({ provider: { name, caption, source }, isLinked, onPick }: ProviderRowProps) {
  const language = useLanguage()
  // The handler checks `source` although the button is disabled without one, because its type is
  // optional and `onPick` needs a value.
  return (
    <li>
      <PlainButton
        disabled={!source}
        onClick={() => source && onPick(source)}
        className="flex w-full items-center gap-3 rounded-lg border border-line bg-card p-3 text-left shadow-card transition-colors enabled:hover:bg-ink/4 disabled:opacity-55"
      >
        <span aria-hidden>
          <AppIcon name={name.en} size={32} />
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2 font-medium text-ink">
            {name[language]}
            {isLinked && <Chip tone="success">{TEXTS[language].linked}</Chip>}
          </span>
          <span className="block text-sm text-muted">{caption[language]}</span>
        </span>
      </PlainButton>
    </li>
  )
}
