/*
 * Draws the dialog that takes a document, a pasted text or a chat into Knowledge. What it shows
 * comes from the store `useAddForm`, and `submit` reads the same store, so the tabs and the footer
 * pass nothing to each other. The mode picks the tab. Files and texts share a footer that chooses
 * the wiki and submits, while the chats tab imports from its own rows and leaves the footer to
 * errors.
 */
import { Check } from 'lucide-react'
import { COMMON_WIKI, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { byCharacters } from '../../../src/shared/text.ts'
import { Button } from '../../ui/button.tsx'
import { Choice } from '../../ui/fields/choice.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { ownSpacesOf } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { closeAddForm, type Mode, submit, useAddForm } from './add-form.ts'
import { useAdding } from './adding.ts'
import { AiChatsTab } from './ai-chats-tab.tsx'
import { FileTab } from './file-tab.tsx'
import { TextTab } from './text-tab.tsx'

const MODES: readonly Mode[] = ['file', 'text', 'ai']

const TEXTS = {
  en: {
    title: 'Add knowledge',
    description: "Upload a document or paste text — it's distilled and saved to your base.",
    what: 'What to add',
    modes: { file: 'Upload file', text: 'Paste text', ai: 'AI chats' },
    addTo: 'Add to',
    phases: { extracting: 'Extracting text…', distilling: 'Distilling…', writing: 'Saving…' },
    add: 'Add to Knowledge',
    added: 'Added',
  },
  zh: {
    title: '添加知识',
    description: '选择文档或粘贴文字，Ombrel 会提炼要点，存入知识库。',
    what: '添加什么',
    modes: { file: '选择文件', text: '粘贴文字', ai: 'AI 对话' },
    addTo: '添加到',
    phases: { extracting: '正在提取文字…', distilling: '正在提炼要点…', writing: '正在保存…' },
    add: '加入知识库',
    added: '已加入',
  },
}

export function AddDialog() {
  const { isOpen, mode, phase, error } = useAddForm()
  // The phase 'done' counts as busy too, so the mode can't be changed while the button says that
  // the page was added.
  const isBusy = phase !== null
  const texts = TEXTS[useLanguage()]
  // An error can hold several sentences, one per line, which is why line breaks are kept and a
  // long list scrolls.
  const problem = error && (
    <p
      role="alert"
      className="max-h-40 w-full overflow-y-auto text-sm whitespace-pre-line wrap-anywhere text-danger"
    >
      {error}
    </p>
  )
  return (
    <Dialog
      open={isOpen}
      onClose={closeAddForm}
      busy={isBusy}
      title={texts.title}
      description={texts.description}
      width="md"
      // Below a long list of chats, nobody would see an error. The footer is always in view.
      footer={mode === 'ai' ? problem : <Footer />}
    >
      <Choice
        label={texts.what}
        value={mode}
        options={MODES.map((value) => ({ value, label: texts.modes[value] }))}
        onChange={(next) => !isBusy && useAddForm.setState({ mode: next, error: null })}
        className="mb-4"
      />
      {mode === 'file' && <FileTab isBusy={isBusy} />}
      {mode === 'text' && <TextTab isBusy={isBusy} />}
      {mode === 'ai' && <AiChatsTab />}
      {mode !== 'ai' && problem && <div className="mt-3">{problem}</div>}
    </Dialog>
  )
}

function Footer() {
  const { wiki, phase } = useAddForm()
  // With three names and one of them done, the status begins with 2/3. A single name gets no
  // count.
  const { names, done } = useAdding()
  // The chosen wiki is put in as well, in case it is in neither of the other two sources; the
  // select would otherwise have no option for its value. The set drops duplicates.
  const targets = [...new Set([...ownSpacesOf(useKnowledge()), COMMON_WIKI, wiki])].sort(byCharacters)
  // `phases` has no text for 'done', so the status stays empty then and the button tells it.
  const isDone = phase === 'done'
  const language = useLanguage()
  const texts = TEXTS[language]
  return (
    <div className="flex w-full items-center gap-3">
      <span className="text-muted">{texts.addTo}</span>
      <Select
        label={texts.addTo}
        value={wiki}
        options={targets.map((name) => ({ value: name, label: spaceName(name, language) }))}
        onChange={(next) => useAddForm.setState({ wiki: next })}
        disabled={phase !== null}
      />
      <span role="status" className="min-w-0 flex-1 truncate text-right text-sm text-muted">
        {phase && !isDone && (names.length > 1 ? `${done + 1}/${names.length} · ` : '') + texts.phases[phase]}
      </span>
      <Button
        variant="primary"
        busy={phase !== null && !isDone}
        icon={isDone && <Check size={14} />}
        onClick={() => void submit()}
      >
        {isDone ? texts.added : texts.add}
      </Button>
    </div>
  )
}
