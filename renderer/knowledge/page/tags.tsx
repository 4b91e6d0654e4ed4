import { Plus, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { asSearched } from '../../../src/shared/words/searchable.ts'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { SuggestBox } from '../../ui/fields/suggest-box.tsx'
import { useLanguage } from '../../ui/language.ts'

const TEXTS = {
  en: { remove: 'Remove', removeTag: (tag: string) => `Remove tag ${tag}`, tag: 'tag', newTag: 'New tag' },
  zh: { remove: '移除', removeTag: (tag: string) => `移除标签 ${tag}`, tag: '标签', newTag: '新标签' },
}

interface TagEditorProps {
  tags: string[]
  /** The tags of all pages. */
  knownTags: string[]
  /** Called with the tag as it was typed. The core puts it into the right form. */
  onAdd: (tag: string) => void
  onRemove: (tag: string) => void
}

export function TagEditor({ tags, knownTags, onAdd, onRemove }: TagEditorProps) {
  const texts = TEXTS[useLanguage()]
  /** Null until the user has opened the field for the first time. */
  const [isAdding, setAdding] = useState<boolean | null>(null)
  const others = useMemo(() => knownTags.filter((tag) => !tags.includes(tag)), [knownTags, tags])
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      {tags.map((tag) => (
        <span
          key={tag}
          className="group relative inline-flex h-6 max-w-full items-center rounded-md bg-ink/6 px-2 text-sm text-muted"
        >
          <span className="truncate">{tag}</span>
          <button
            type="button"
            aria-label={texts.removeTag(tag)}
            title={texts.remove}
            onClick={() => onRemove(tag)}
            className="absolute -top-1.5 -right-1.5 rounded-full border border-line bg-card p-0.5 text-muted opacity-0 shadow-card group-hover:opacity-100 hover:text-ink focus-visible:opacity-100"
          >
            <X size={10} aria-hidden />
          </button>
        </span>
      ))}
      {isAdding ? (
        <TagInput suggestions={others} onAdd={onAdd} onClose={() => setAdding(false)} />
      ) : (
        <Button
          // Without this, the button that removes the last tag would get the focus from the field.
          ref={isAdding === false ? takeFocus : undefined}
          variant="quiet"
          size="sm"
          icon={<Plus size={12} />}
          aria-label={texts.newTag}
          onClick={() => setAdding(true)}
          className="first:-ml-2"
        >
          {texts.tag}
        </Button>
      )}
    </div>
  )
}

const MOST_SUGGESTED = 20

interface TagInputProps {
  suggestions: string[]
  onAdd: (tag: string) => void
  onClose: () => void
}

/** A field for new tags. It stays open after each tag. When the user leaves it, what was typed is added too. */
function TagInput({ suggestions, onAdd, onClose }: TagInputProps) {
  const texts = TEXTS[useLanguage()]
  const [text, setText] = useState('')
  const typed = text.trim()
  const fitting = typed ? suggestions.filter((tag) => asSearched(tag).includes(asSearched(typed))) : []

  function add(tag: string) {
    setText('')
    if (tag) onAdd(tag)
  }
  return (
    <SuggestBox
      label={texts.newTag}
      placeholder={texts.tag}
      autoFocus
      text={text}
      onType={setText}
      items={fitting.slice(0, MOST_SUGGESTED)}
      keyOf={(tag) => tag}
      onPick={add}
      onSubmit={() => add(typed)}
      onEscape={onClose}
      onBlur={() => {
        add(typed)
        onClose()
      }}
      className="w-36"
    >
      {(tag) => <span className="block truncate">{tag}</span>}
    </SuggestBox>
  )
}
