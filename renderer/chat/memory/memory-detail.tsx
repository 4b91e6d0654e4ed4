// One memory in full, and the editor in which the user corrects it.

import { type FocusEvent, useEffect, useRef } from 'react'
import type { MemoryEntry, MemoryType } from '../../../src/shared/contract/bot-memory.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import type { Texts } from '../../../src/shared/interface-language.ts'
import { aboutFromSource } from '../../../src/shared/memory-source.ts'
import { shownMemory } from '../../../src/shared/shown-memory.ts'
import { Markdown } from '../../markdown/markdown.tsx'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { TextArea } from '../../ui/fields/field.tsx'
import { putCaret } from '../../ui/fields/put-caret.ts'
import { useLanguage } from '../../ui/language.ts'
import {
  correctMemory,
  discardCorrection,
  forgetOpenMemory,
  storeCorrection,
  typeCorrection,
  useOpenMemory,
} from './open-memory.ts'

/**
 * The `Record` over `MemoryType` makes a new type a compile error until it has a label in each
 * language.
 */
const TYPE_LABEL: Texts<Record<MemoryType, string>> = {
  en: {
    user: 'You',
    preference: 'Preference',
    project: 'Project',
    decision: 'Decision',
    instruction: 'Instruction',
    person: 'Person',
    org: 'Organization',
    routine: 'Routine',
    commitment: 'Commitment',
    event: 'Date',
    lesson: 'Lesson',
    fact: 'Fact',
  },
  zh: {
    user: '关于你',
    preference: '偏好',
    project: '项目',
    decision: '决定',
    instruction: '指令',
    person: '人物',
    org: '组织',
    routine: '惯例',
    commitment: '承诺',
    event: '日期',
    lesson: '经验',
    fact: '事实',
  },
}

/**
 * `empty` is rendered as Markdown, where the underscores make it italic.
 */
const TEXTS = {
  en: {
    edit: 'Edit',
    delete: 'Delete',
    save: 'Save',
    cancel: 'Cancel',
    body: 'What Ombrel remembers',
    empty: '_(empty)_',
  },
  zh: {
    edit: '修改',
    delete: '删除',
    save: '保存',
    cancel: '取消',
    body: 'Ombrel 记住的内容',
    empty: '_（空）_',
  },
}

/**
 * Whether the text or the editor shows depends on the store of the open memory, not on state in
 * this component. The actions from `open-memory.ts` take no memory as an argument, so `memory`
 * must be the one that is open there.
 */
export function MemoryDetail({ memory }: { memory: MemoryEntry }) {
  const { name, type, description, source = '', updatedAt, body } = memory
  const language = useLanguage()
  const texts = TEXTS[language]
  // Selecting a boolean instead of the edit itself keeps the whole article from rendering again at
  // each typed character.
  const isEditing = useOpenMemory(({ edit }) => edit !== null)
  // An origin that comes out empty is dropped, so the line then shows the date without a separator
  // before it.
  const origin = [aboutFromSource(source, language), shortDateIn(language, updatedAt)].filter(Boolean)
  return (
    <article className="select-text">
      <header className="flex items-center gap-2">
        <code className="min-w-0 truncate font-mono text-sm text-muted">{name}</code>
        <Chip className="shrink-0">{TYPE_LABEL[language][type]}</Chip>
      </header>
      {/* For a short sentence, the description is the same as the text, and needn't be shown twice. */}
      {description && description !== body && (
        <h3 className="mt-2 text-lg font-semibold text-pretty wrap-anywhere text-ink">
          {shownMemory(description, language)}
        </h3>
      )}
      <p className="mt-1 text-sm text-faint">{origin.join(' · ')}</p>
      {isEditing ? (
        <Editor />
      ) : (
        <>
          <Markdown content={body || texts.empty} className="mt-4" />
          <footer className="mt-5 flex gap-2">
            <Button onClick={correctMemory}>{texts.edit}</Button>
            <Button variant="danger" onClick={forgetOpenMemory}>
              {texts.delete}
            </Button>
          </footer>
        </>
      )}
    </article>
  )
}

/**
 * The typed text lives in the store, where `typeCorrection` puts each change. That is why saving
 * and discarding need no text from here. The fallback covers a moment in which the edit has
 * already ended but the editor is still mounted.
 */
function Editor() {
  const text = useOpenMemory(({ edit }) => edit?.text ?? '')
  const box = useRef<HTMLTextAreaElement>(null)
  const texts = TEXTS[useLanguage()]

  // Runs once, after the text box is mounted, so the ref is set. Without the empty list it would
  // run again after each typed character, since each one renders the editor anew.
  useEffect(() => putCaret(box.current!), [])

  // Blur events bubble in React, so the form hears of each field or button that loses focus.
  // Moving from the text box to Save or Cancel stays inside the form and stores nothing, which
  // leaves Cancel free to discard. A click on something that can't take focus gives a null `next`,
  // which counts as leaving and stores the text.
  function storeWhenLeft({ currentTarget, relatedTarget: next }: FocusEvent) {
    // The editor stays open when the user only changes to another window.
    if (!document.hasFocus() || currentTarget.contains(next)) return
    // The user is clicking on a toast. Storing now would replace it with another one before the click counts.
    if (next?.closest('[data-toast]')) return
    void storeCorrection()
  }

  return (
    <form
      aria-label={texts.edit}
      onBlur={storeWhenLeft}
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and reload the page.
        event.preventDefault()
        void storeCorrection()
      }}
      className="mt-4"
    >
      <TextArea
        ref={box}
        hideLabel
        label={texts.body}
        rows={8}
        value={text}
        onChange={(event) => typeCorrection(event.target.value)}
      />
      <footer className="mt-3 flex gap-2">
        <Button type="submit" variant="primary">
          {texts.save}
        </Button>
        <Button onClick={discardCorrection}>{texts.cancel}</Button>
      </footer>
    </form>
  )
}
