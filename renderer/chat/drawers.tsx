// The buttons above the conversation that open a drawer beside it: the memories or the scheduled tasks.

import { AlarmClock, Brain, type LucideIcon } from 'lucide-react'
import { Suspense, useEffect, useState } from 'react'
import { askLanguage } from '../app/interface-language.ts'
import { type LateScreen, lateScreen } from '../app/late-screen.tsx'
import { Button } from '../ui/button.tsx'

export interface DrawerProps {
  onClose: () => void
}

interface DrawerEntry {
  label: string
  title: string
  icon: LucideIcon
  Drawer: LateScreen<DrawerProps>
}

const DRAWERS: DrawerEntry[] = [
  {
    label: 'Memory',
    title: 'What Ombrel remembers about you',
    icon: Brain,
    Drawer: lateScreen(async () => (await import('./memory/memory-drawer.tsx')).MemoryDrawer),
  },
  {
    label: 'Scheduled',
    title: 'Scheduled tasks',
    icon: AlarmClock,
    Drawer: lateScreen(async () => (await import('../schedules/schedule-drawer.tsx')).ScheduleDrawer),
  },
]

export function DrawerButtons() {
  const [open, setOpen] = useState<DrawerEntry | null>(null)
  useEffect(() => {
    askLanguage()
    for (const { Drawer } of DRAWERS) Drawer.fetchAhead()
  }, [])
  return (
    <>
      {DRAWERS.map((entry) => {
        const { label, title, icon: Icon } = entry
        return (
          <Button
            key={label}
            variant="quiet"
            title={title}
            icon={<Icon size={15} aria-hidden />}
            onClick={() => setOpen(entry)}
          >
            {label}
          </Button>
        )
      })}
      <Suspense>{open && <open.Drawer onClose={() => setOpen(null)} />}</Suspense>
    </>
  )
}
