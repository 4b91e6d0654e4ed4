import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { hasCustomSpaces, showSpace } from './knowledge-state.ts'
import { useKnowledge } from './known-pages.ts'
import { createSpace } from './list/page-actions.ts'
import { NameField } from './name-field.tsx'
import { ALL, wikiLabel } from './page-kinds.ts'

const ABOUT_SPACES =
  'New space — e.g. work or personal. Captures land in whichever space is showing; default is the shared layer every space can see.'

/** Chooses the wiki that is shown, and where captures land. Without any of the user's own there is none to choose. */
export function Spaces({ spaces }: { spaces: string[] }) {
  const shown = useKnowledge((state) => state.space)
  const [isAdding, setAdding] = useState(false)
  const isChoice = hasCustomSpaces(spaces)
  const offer = { title: ABOUT_SPACES, icon: <Plus size={14} />, onClick: () => setAdding(true) }
  return (
    <div
      className={classes(
        // The ring around what has the focus needs a place, too.
        '-m-1 flex max-h-23 flex-wrap items-center gap-1 overflow-y-auto p-1',
        (isChoice || isAdding) && 'w-[calc(100%+8px)]',
      )}
    >
      {(isChoice ? [ALL, ...spaces] : []).map((space) => (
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
      ) : isChoice ? (
        <IconButton {...offer} label="New space" size="sm" />
      ) : (
        <Button {...offer} variant="quiet" size="sm">
          New space
        </Button>
      )}
    </div>
  )
}
