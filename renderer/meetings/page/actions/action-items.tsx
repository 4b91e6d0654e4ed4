import { Check } from 'lucide-react'
import { useId } from 'react'
import { itemKey } from '../../../../src/shared/meetings/action-key.ts'
import { stripAnchors } from '../../../../src/shared/meetings/summary-anchors.ts'
import { CopyIconButton } from '../../../app/copy-icon-button.tsx'
import { Button } from '../../../ui/button.tsx'
import { classes } from '../../../ui/classes.ts'
import { usePage } from '../page-state.ts'
import { Section } from '../section.tsx'
import { SummaryLine } from '../summary/summary-line.tsx'
import { summaryView } from '../summary/summary-view.ts'
import { type ActionCandidate, actionItemsMarkdown } from './action-candidates.ts'
import { isPicked, pickAll, reopen, togglePick } from './picks.ts'

/** Why there are no action items yet, by the state of the summary. */
const NOTHING: Partial<Record<ReturnType<typeof summaryView>, string>> = {
  'read-only': 'Action items appear after the meeting ends.',
  'after the meeting': 'Action items appear after the meeting ends.',
  writing: 'Action items come with the summary.',
  failed: 'Action items come with the summary.',
}

interface ActionItemsProps {
  candidates: ActionCandidate[]
  done: Set<string>
}

export function ActionItems({ candidates, done }: ActionItemsProps) {
  const summary = usePage(summaryView)
  return (
    <Section
      name="actions"
      title="Action items"
      aside={
        candidates.length > 0 && (
          <>
            <CopyIconButton
              title="Copy as markdown checklist"
              getText={() => actionItemsMarkdown(candidates, done)}
            />
            <AddAll candidates={candidates} done={done} />
          </>
        )
      }
    >
      {candidates.length > 0 ? (
        <>
          <ul>
            {candidates.map(({ key, text }) => (
              <ActionRow key={key} text={text} isDone={done.has(itemKey(text))} />
            ))}
          </ul>
          <p className="mt-3 text-sm text-faint">
            Add the ones you'll do to To-dos, and tick them off there.
          </p>
        </>
      ) : (
        <p className="text-read text-muted">
          {NOTHING[summary] ?? 'No action items identified in this meeting.'}
        </p>
      )}
    </Section>
  )
}

function AddAll({ candidates, done }: ActionItemsProps) {
  const picks = usePage((page) => page.picks)
  const wantedPicks = usePage((page) => page.wantedPicks)
  const isPickingAll = usePage((page) => page.isPickingAll)
  const open = candidates
    .map(({ text }) => itemKey(text))
    .filter((key) => !done.has(key) && !isPicked({ picks, wantedPicks }, key))
  if (open.length < 2) return null
  return (
    <Button variant="quiet" size="sm" disabled={isPickingAll} onClick={() => void pickAll(open)}>
      Add all to To-dos
    </Button>
  )
}

function ActionRow({ text, isDone }: { text: string; isDone: boolean }) {
  const key = itemKey(text)
  const isTodo = usePage((page) => isPicked(page, key))
  const textId = useId()
  return (
    <li className="flex items-start gap-3 border-t border-line py-2 first:border-t-0">
      <span aria-hidden className="mt-0.5 grid size-4.5 shrink-0 place-items-center">
        {isDone ? (
          <span className="grid size-4.5 place-items-center rounded-full bg-success/14 text-success">
            <Check size={11} />
          </span>
        ) : (
          <span className="size-1.5 rounded-full bg-ink/25" />
        )}
      </span>
      <span
        id={textId}
        title={stripAnchors(text)}
        className={classes(
          'line-clamp-2 min-w-0 flex-1 text-read wrap-anywhere select-text',
          isDone ? 'text-faint line-through' : 'text-ink',
        )}
      >
        <SummaryLine text={text} />
      </span>
      {isDone ? (
        <Button
          variant="quiet"
          size="sm"
          title="Mark as not done"
          aria-describedby={textId}
          onClick={() => void reopen(key)}
          className="-mr-1.5"
        >
          Done
        </Button>
      ) : (
        <Button
          variant="quiet"
          size="sm"
          title={isTodo ? 'Take it out of To-dos' : 'Add to To-dos'}
          aria-describedby={textId}
          onClick={() => void togglePick(key)}
          className={classes('-mr-1.5', isTodo && 'enabled:text-accent')}
        >
          {isTodo ? '✓ In To-dos' : '+ To-do'}
        </Button>
      )}
    </li>
  )
}
