// What opens beside the conversation: one thing at a time.

import { AlarmClock, Brain, type LucideIcon } from 'lucide-react'
import { Suspense, useState } from 'react'
import type { LateScreen } from '../app/late-screen.tsx'
import { Button } from '../ui/button.tsx'

export interface DrawerProps {
  onClose: () => void
}

interface DrawerEntry {
  label: string
  title: string
  icon: LucideIcon
  /** The button is there once this is. */
  Drawer?: LateScreen<DrawerProps>
}

const DRAWERS: DrawerEntry[] = [
  { label: 'Memory', title: 'What Ombrel remembers about you', icon: Brain },
  { label: 'Scheduled', title: 'Scheduled tasks', icon: AlarmClock },
]

export function DrawerButtons() {
  const [open, setOpen] = useState<DrawerEntry | null>(null)
  return (
    <>
      {DRAWERS.filter(({ Drawer }) => Drawer).map((entry) => {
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
      <Suspense>{open?.Drawer && <open.Drawer onClose={() => setOpen(null)} />}</Suspense>
    </>
  )
}
