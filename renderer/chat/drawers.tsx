// The buttons above the conversation that open a drawer beside it: the memories or the scheduled tasks.

import { AlarmClock, Brain, type LucideIcon } from 'lucide-react'
import { Suspense, useEffect, useState } from 'react'
import type { Texts } from '../../src/shared/interface-language.ts'
import { type LateScreen, lateScreen } from '../app/late-screen.tsx'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'

/**
 * Calling `onClose` clears the open entry in `DrawerButtons`, which unmounts the drawer.
 */
export interface DrawerProps {
  onClose: () => void
}

/**
 * `label` is the text on the button, `title` its tooltip. The English label is also the React key,
 * so it must differ between entries.
 */
interface DrawerEntry {
  label: Texts
  title: Texts
  icon: LucideIcon
  Drawer: LateScreen<DrawerProps>
}

/**
 * The order here is the order of the buttons. Each drawer's module is imported inside a function,
 * so its code isn't loaded together with this one.
 */
const DRAWERS: DrawerEntry[] = [
  {
    label: { en: 'Memory', zh: '记忆' },
    title: { en: 'What Ombrel remembers about you', zh: 'Ombrel 记得的关于你的事' },
    icon: Brain,
    Drawer: lateScreen(async () => (await import('./memory/memory-drawer.tsx')).MemoryDrawer),
  },
  {
    label: { en: 'Scheduled', zh: '定时任务' },
    title: { en: 'Scheduled tasks', zh: '定时任务' },
    icon: AlarmClock,
    Drawer: lateScreen(async () => (await import('../schedules/schedule-drawer.tsx')).ScheduleDrawer),
  },
]

export function DrawerButtons() {
  const language = useLanguage()
  // Holds the entry itself, so at most one drawer is open and choosing another replaces it.
  const [open, setOpen] = useState<DrawerEntry | null>(null)
  useEffect(() => {
    for (const { Drawer } of DRAWERS) Drawer.fetchAhead()
  }, [])
  // The buttons stay outside `Suspense`, so they remain visible while a drawer's code loads.
  return (
    <>
      {DRAWERS.map((entry) => {
        const { label, title, icon: Icon } = entry
        return (
          <Button
            key={label.en}
            variant="quiet"
            title={title[language]}
            icon={<Icon size={15} aria-hidden />}
            onClick={() => setOpen(entry)}
          >
            <span className="@max-xl:sr-only">{label[language]}</span>
          </Button>
        )
      })}
      <Suspense>{open && <open.Drawer onClose={() => setOpen(null)} />}</Suspense>
    </>
  )
}
