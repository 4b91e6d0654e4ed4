/*
 * Shows how many terms Ombrel has gathered and opens a panel where the user can add and remove
 * them. The list lives in a small store outside the components and is only ever replaced as a
 * whole by loadTerms. Adding, removing and undoing therefore follow one path: call the core,
 * report a problem as a toast, then load the list again. AddTerm and Term hold no copy of the list
 * and pass the user's wishes up to VocabularyRow.
 */
import { ChevronDown, X } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { create } from 'zustand'
import type { VocabularyListItem } from '../../../src/shared/contract/vocab.ts'
import { counted } from '../../../src/shared/counts.ts'
import { inOrder } from '../../app/late-answers.ts'
import { showActionToast, showFailure, showUndoToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { FieldForm } from '../../ui/fields/field-form.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { SettingRow } from '../../ui/setting-row.tsx'

const TEXTS = {
  en: {
    title: 'Vocabulary',
    subtitle:
      'Names and terms gathered from your meetings. Trusted ones are handed to the speech recognizer as hotwords and to the summarizer as spellings to keep — a term is trusted after two meetings, when it matches a person or project page, or when you add it here.',
    count: (trusted: number, total: number) => `${trusted} trusted · ${total} total`,
    placeholder: 'Add a name or term',
    add: 'Add',
    empty: "Nothing yet — terms appear after your next meeting's summary.",
    once: 'seen once',
    yours: 'yours',
    // The English text needs a singular and a plural, "1 meeting" and "2 meetings", which counted
    // takes care of. The Chinese one puts the number in directly.
    meetings: (count: number) => counted(count, 'meeting'),
    byYou: ' · added by you',
    remove: (term: string) => `Remove ${term}`,
    removed: (term: string) => `Removed “${term}”.`,
    unusable: (term: string) => `“${term}” isn't a name or term that can be listened for.`,
    notAdded: (term: string) => `Couldn't add “${term}” — try again.`,
    notRemoved: (term: string) => `Couldn't remove “${term}” — try again.`,
  },
  zh: {
    title: '词汇',
    subtitle:
      '从会议中收集的名字和术语。可信的词会作为热词交给语音识别，并作为固定写法交给纪要——出现在两次会议中、与人物或项目页面一致、或由你在这里添加的词，就是可信的。',
    count: (trusted: number, total: number) => `${trusted} 个可信 · 共 ${total} 个`,
    placeholder: '添加名字或术语',
    add: '添加',
    empty: '还没有——下次会议的纪要完成后，词汇会出现在这里。',
    once: '出现过一次',
    yours: '你添加的',
    meetings: (count: number) => `${count} 次会议`,
    byYou: ' · 由你添加',
    remove: (term: string) => `移除 ${term}`,
    removed: (term: string) => `已移除「${term}」。`,
    unusable: (term: string) => `「${term}」不是可以识别的名字或术语。`,
    notAdded: (term: string) => `没能添加「${term}」——请再试一次。`,
    notRemoved: (term: string) => `没能移除「${term}」——请再试一次。`,
  },
}

/**
 * Null means that no list has arrived yet, which the button shows as "…"; an empty array is a
 * loaded list without terms. Because the store is outside the component, the last list is still
 * there when the row is mounted again.
 */
const useTerms = create<{ terms: VocabularyListItem[] | null }>(() => ({ terms: null }))

const begin = inOrder()

/**
 * Several loads can overlap, for example after two quick removals. Each takes its place with begin
 * before it asks, and asks isInOrder before it writes, so that a late answer does not put an older
 * list back.
 */
async function loadTerms(): Promise<void> {
  const isInOrder = begin()
  // A failed load keeps the list that the store holds at that moment, or gives an empty one if
  // there was none. The function therefore does not reject, and callers can await it without a
  // catch.
  const terms = await ombrel.vocab.list().catch(() => useTerms.getState().terms ?? [])
  if (isInOrder()) useTerms.setState({ terms })
}

export function VocabularyRow() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const panel = useId()
  const { terms } = useTerms()
  const [isOpen, setOpen] = useState(false)

  // The void makes the effect return undefined. React would otherwise receive the promise where it
  // expects a cleanup function.
  useEffect(() => void loadTerms(), [])

  async function add(term: string) {
    // Two kinds of failure are told apart: a falsy answer means that the term cannot be used,
    // while an error means that adding went wrong and may be tried again.
    try {
      if (!(await ombrel.vocab.add(term))) showActionToast(texts.unusable(term), 'warning')
    } catch (error) {
      showFailure(error, texts.notAdded(term))
    }
    // Runs after a failure too, so that the panel shows what the core really holds.
    await loadTerms()
  }

  async function remove(term: string) {
    try {
      await ombrel.vocab.remove(term)
      // The finally loads the list again whether or not the term could be restored, and it still
      // passes a rejection on to the toast, which has the text for that case. The toast appears
      // only after the core has removed the term.
      showUndoToast(texts.removed(term), {
        undo: () => ombrel.vocab.restore(term).finally(loadTerms),
        refused: texts.notAdded(term),
      })
    } catch (error) {
      showFailure(error, texts.notRemoved(term))
    }
    await loadTerms()
  }

  // The panel needs both isOpen and a loaded list, so a click before the first answer opens it as
  // soon as the terms are there. The button counts trusted terms and all terms from the same list.
  return (
    <SettingRow
      title={texts.title}
      subtitle={texts.subtitle}
      below={
        isOpen &&
        terms && (
          <div
            id={panel}
            className="mt-3 ml-auto w-85 max-w-full rounded-lg border border-line bg-surface p-3"
          >
            <AddTerm onAdd={add} />
            {terms.length === 0 && <p className="mt-3 text-muted">{texts.empty}</p>}
            <ul className="mt-2 max-h-65 overflow-y-auto">
              {terms.map((item) => (
                <Term key={item.term} {...item} onRemove={remove} />
              ))}
            </ul>
          </div>
        )
      }
    >
      <Button aria-expanded={isOpen} aria-controls={panel} onClick={() => setOpen(!isOpen)}>
        <span className="flex items-center gap-1.5">
          {terms ? texts.count(terms.filter(({ trusted }) => trusted).length, terms.length) : '…'}
          <ChevronDown size={13} aria-hidden className={classes('text-faint', isOpen && 'rotate-180')} />
        </span>
      </Button>
    </SettingRow>
  )
}

function AddTerm({ onAdd }: { onAdd: (term: string) => Promise<void> }) {
  const texts = TEXTS[useLanguage()]
  const [typed, setTyped] = useState('')

  function add() {
    // Spaces around the term are cut off, so " sprint " is added as "sprint", and an entry of
    // nothing but spaces is ignored and stays in the field.
    const term = typed.trim()
    if (!term) return
    // The field is emptied before the answer is known, so the user can go on typing. If adding
    // fails, the toast names the term.
    setTyped('')
    void onAdd(term)
  }
  return (
    <FieldForm
      label={texts.placeholder}
      placeholder={texts.placeholder}
      value={typed}
      onType={setTyped}
      onSend={add}
    >
      <Button type="submit">{texts.add}</Button>
    </FieldForm>
  )
}

/**
 * The fields of a list item are spread into the props, so this type has to extend the item's own
 * type.
 */
interface TermProps extends VocabularyListItem {
  onRemove: (term: string) => Promise<void>
}

/**
 * The tooltip combines both facts about a term, such as "2 meetings · added by you".
 */
function Term({ term, meetings, manual, trusted, onRemove }: TermProps) {
  const texts = TEXTS[useLanguage()]
  return (
    <li
      title={`${texts.meetings(meetings)}${manual ? texts.byYou : ''}`}
      className="flex h-7.5 items-center gap-2"
    >
      <span className={classes('min-w-0 flex-1 truncate select-text', trusted ? 'text-ink' : 'text-muted')}>
        {term}
      </span>
      {!trusted && <span className="text-xs text-faint">{texts.once}</span>}
      {manual && <span className="text-xs text-faint">{texts.yours}</span>}
      <IconButton
        size="sm"
        label={texts.remove(term)}
        icon={<X size={13} />}
        onClick={() => void onRemove(term)}
      />
    </li>
  )
}
