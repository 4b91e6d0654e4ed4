/*
 * Shows the action items of a meeting, with a button on each row that moves the item in or out of
 * the user's to-dos. The caller passes the items and the set of done keys, while the picks are
 * read from the page store, so a click shows up through the store and not through local state.
 * Rows are told apart by the candidate's key, but done and picked are looked up by itemKey, which
 * depends on the text. If there are no items, a sentence chosen by the state of the summary takes
 * their place.
 */
import { Check } from 'lucide-react'
import { useId } from 'react'
import { itemKey } from '../../../../src/shared/meetings/action-key.ts'
import { stripAnchors } from '../../../../src/shared/meetings/summary-anchors.ts'
import { CopyIconButton } from '../../../app/copy-button.tsx'
import { Button } from '../../../ui/button.tsx'
import { classes } from '../../../ui/classes.ts'
import { useLanguage } from '../../../ui/language.ts'
import { usePage } from '../page-state.ts'
import { Section } from '../section.tsx'
import { SummaryLine } from '../summary/summary-line.tsx'
import { summaryView } from '../summary/summary-view.ts'
import { type ActionCandidate, actionItemsMarkdown } from './action-candidates.ts'
import { isPicked, pickAll, reopen, togglePick } from './picks.ts'

const TEXTS = {
  en: {
    title: 'Action items',
    copy: 'Copy as markdown checklist',
    hint: "Add the ones you'll do to To-dos, and tick them off there.",
    afterMeeting: 'Action items appear after the meeting ends.',
    withSummary: 'Action items come with the summary.',
    none: 'No action items identified in this meeting.',
    addAll: 'Add all to To-dos',
    reopen: 'Mark as not done',
    done: 'Done',
    remove: 'Take it out of To-dos',
    add: 'Add to To-dos',
    isTodo: '✓ In To-dos',
    noTodo: '+ To-do',
  },
  zh: {
    title: '行动项',
    copy: '复制成 Markdown 清单',
    hint: '把你要做的加到待办，做完在那里打勾。',
    afterMeeting: '会议结束后，行动项会出现在这里。',
    withSummary: '行动项会和纪要一起出来。',
    none: '这场会议里没有找到行动项。',
    addAll: '全部加到待办',
    reopen: '标为未完成',
    done: '已完成',
    remove: '从待办里去掉',
    add: '加到待办',
    isTodo: '✓ 已在待办',
    noTodo: '+ 待办',
  },
}

/** Returns why there are no action items, by the state of the summary. */
function whyNone(summary: ReturnType<typeof summaryView>, texts: (typeof TEXTS)['en']): string {
  // In both of these states the text points to the end of the meeting, whereas the states in the
  // next line point to the summary.
  if (summary === 'read-only' || summary === 'after the meeting') return texts.afterMeeting
  // Any state not named here counts as a summary that found nothing, so a new state of summaryView
  // would show that text unless it is added above.
  return summary === 'writing' || summary === 'failed' ? texts.withSummary : texts.none
}

interface ActionItemsProps {
  candidates: ActionCandidate[]
  /**
   * Holds values of itemKey, not the key of a candidate. A key such as "actionItems:0" would match
   * nothing here.
   */
  done: Set<string>
}

export function ActionItems({ candidates, done }: ActionItemsProps) {
  const texts = TEXTS[useLanguage()]
  const summary = usePage(summaryView)
  return (
    <Section
      name="actions"
      title={texts.title}
      aside={
        candidates.length > 0 && (
          <>
            <CopyIconButton label={texts.copy} getText={() => actionItemsMarkdown(candidates, done)} />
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
          <p className="mt-3 text-sm text-faint">{texts.hint}</p>
        </>
      ) : (
        <p className="text-read text-muted">{whyNone(summary, texts)}</p>
      )}
    </Section>
  )
}

/**
 * Offers to add the items that are still open. It takes the same props as the section, since it
 * needs the done keys to leave those items out.
 */
function AddAll({ candidates, done }: ActionItemsProps) {
  const { addAll } = TEXTS[useLanguage()]
  const picks = usePage((page) => page.picks)
  const wantedPicks = usePage((page) => page.wantedPicks)
  const isPickingAll = usePage((page) => page.isPickingAll)
  // Open means neither done nor picked. A wanted pick outranks a stored one, so an item that is
  // just being added no longer counts, and one that is just being removed counts again. The order
  // of the rows is kept, and pickAll adds the keys in that order.
  const open = candidates
    .map(({ text }) => itemKey(text))
    .filter((key) => !done.has(key) && !isPicked({ picks, wantedPicks }, key))
  // For a single item the button of its row is enough. With four different items, one done and one
  // picked, two are open and the button shows; picking one more hides it.
  if (open.length < 2) return null
  return (
    <Button variant="quiet" size="sm" disabled={isPickingAll} onClick={() => void pickAll(open)}>
      {addAll}
    </Button>
  )
}

/**
 * Being done outranks being a to-do: a done row offers to reopen the item, and the toggle returns
 * once it is open again.
 */
function ActionRow({ text, isDone }: { text: string; isDone: boolean }) {
  const texts = TEXTS[useLanguage()]
  // Two rows with the same text get the same key here, so they change together.
  const key = itemKey(text)
  // The selector gives a boolean, so a change to another item's pick doesn't render this row
  // again.
  const isTodo = usePage((page) => isPicked(page, key))
  // The buttons of the rows have the same wording. Pointing aria-describedby at the text tells
  // users of a screen reader which item a button belongs to.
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
          title={texts.reopen}
          aria-describedby={textId}
          onClick={() => void reopen(key)}
          className="-mr-1.5"
        >
          {texts.done}
        </Button>
      ) : (
        <Button
          variant="quiet"
          size="sm"
          title={isTodo ? texts.remove : texts.add}
          aria-describedby={textId}
          onClick={() => void togglePick(key)}
          className={classes('-mr-1.5', isTodo && 'enabled:text-accent')}
        >
          {isTodo ? texts.isTodo : texts.noTodo}
        </Button>
      )}
    </li>
  )
}
