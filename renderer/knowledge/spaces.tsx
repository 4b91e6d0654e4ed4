import { Plus } from 'lucide-react'
import { useState } from 'react'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { showSpace } from './knowledge-state.ts'
import { useKnowledge } from './known-pages.ts'
import { createSpace } from './list/page-actions.ts'
import { NameField } from './name-field.tsx'
import { ALL, wikiLabel } from './page-kinds.ts'

/** Chooses the wiki that is shown, and where captures land. */
export function Spaces({ spaces }: { spaces: string[] }) {
  const shown = useKnowledge((state) => state.space)
  const [isAdding, setAdding] = useState(false)
  return (
    <div className="flex max-h-21 flex-wrap items-center gap-1 overflow-y-auto">
      {[ALL, ...spaces].map((space) => (
        <button
          key={space}
          type="button"
          aria-pressed={space === shown}
          onClick={() => useKnowledge.setState(showSpace(space))}
          className={classes(
            'h-6 max-w-full truncate rounded-md px-2 text-sm transition-colors',
            space === shown ? 'bg-ink font-medium text-surface' : 'bg-ink/6 text-muted hover:text-ink',
          )}
        >
          {wikiLabel(space)}
        </button>
      ))}
      {isAdding ? (
        <NameField
          kind="space"
          placeholder="new space"
          create={createSpace}
          onClose={() => setAdding(false)}
        />
      ) : (
        <IconButton
          label="New space"
          title="New space — e.g. work or personal. Captures land in whichever space is showing; default is the shared layer every space can see."
          size="sm"
          icon={<Plus size={14} />}
          onClick={() => setAdding(true)}
        />
      )}
    </div>
  )
}
