// The view "Settings": one column of cards. Each card loads its own settings and stores each change at once.

import { useLanguage } from '../ui/language.ts'
import { AboutCard } from './about-card.tsx'
import { AssistantCard } from './assistant/assistant-card.tsx'
import { ConsentCard } from './consent-card.tsx'
import { DataCard } from './data-card.tsx'
import { DictationCard } from './dictation-card.tsx'
import { GoogleCard } from './google-card.tsx'
import { HeartbeatCard } from './heartbeat-card.tsx'
import { IPhoneCard } from './iphone-card.tsx'
import { MeetingsCard } from './meetings/meetings-card.tsx'
import { PrivacyCard } from './privacy-card.tsx'
import { SearchCard } from './search-card.tsx'
import { ServersCard } from './servers/servers-card.tsx'
import { SharingCard } from './sharing-card.tsx'
import { TeamCard } from './team/team-card.tsx'

/**
 * Both languages need both keys, since the view reads them without a fallback.
 */
const TEXTS = {
  en: { title: 'Settings', subtitle: 'Assistant, dictation hotkeys, and app info.' },
  zh: { title: '设置', subtitle: '助理、听写快捷键和应用信息。' },
}

/**
 * The cards get no props and share nothing through this component, so their order below is simply
 * their order on the screen. A new card needs its import and its place in this column.
 */
export function Settings() {
  const language = useLanguage()
  const { title, subtitle } = TEXTS[language]
  // The outer element scrolls and the inner one limits the width. If one element did both, the
  // scrollbar would stand beside the column and not at the edge of the view. `h-full` needs a
  // parent with a set height, or the content grows past it and doesn't scroll here.
  return (
    <div className="h-full overflow-y-auto">
      <div className="mx-auto max-w-176 px-8 pt-7 pb-12 max-sm:px-4">
        <h1 className="text-2xl font-semibold text-ink">{title}</h1>
        <p className="mt-1 text-muted">{subtitle}</p>
        <div className="mt-6 flex flex-col gap-4">
          <AssistantCard />
          <IPhoneCard />
          <HeartbeatCard />
          <ConsentCard />
          <MeetingsCard />
          <DictationCard />
          <PrivacyCard />
          <SearchCard />
          <GoogleCard />
          <ServersCard />
          <SharingCard />
          <TeamCard />
          <DataCard />
          <AboutCard />
        </div>
      </div>
    </div>
  )
}
