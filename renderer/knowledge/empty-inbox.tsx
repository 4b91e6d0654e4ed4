import { Plus } from 'lucide-react'
import { PALETTE_KEYS, SNAP_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysWork } from '../app/global-keys.ts'
import { Button } from '../ui/button.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { shortcutHint } from '../ui/shortcut.ts'
import { openAddForm } from './add/add-form.ts'
import { ALL_SPACES, wikiLabel } from './page-kinds.ts'

/** Explains how things get into the Inbox. Keys are only mentioned where they work. */
export function EmptyInbox({ space }: { space: string | null }) {
  return (
    <div className="px-4 py-6 text-muted">
      <p className="font-medium text-ink">Nothing captured here yet.</p>
      <p className="mt-1">
        Everything you save lands here{space && space !== ALL_SPACES && ` in ${wikiLabel(space)}`}:
      </p>
      <ul className="mt-3 grid gap-2">
        <KeysFor keys={SNAP_KEYS} purpose="snap what's on screen" />
        <KeysFor keys={PALETTE_KEYS} purpose="save what you have copied" />
        <li>Tell Ask Ombrel “save this to Knowledge”.</li>
        <li>Add knowledge → import an AI chat.</li>
      </ul>
      <Button icon={<Plus size={14} />} onClick={openAddForm} className="mt-4">
        Add knowledge
      </Button>
    </div>
  )
}

function KeysFor({ keys, purpose }: { keys: string; purpose: string }) {
  return (
    useKeysWork(keys) && (
      <li>
        Press <KeyCap>{shortcutHint(keys)}</KeyCap> to {purpose}.
      </li>
    )
  )
}
