import { Check } from 'lucide-react'
import { COMMON_WIKI, SHARED_WIKI, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { byCharacters } from '../../../src/shared/text.ts'
import { Button } from '../../ui/button.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { Segments } from '../../ui/segments.tsx'
import { spacesOf } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { closeAddForm, type Mode, submit, useAddForm } from './add-form.ts'
import { AiChatsTab } from './ai-chats-tab.tsx'
import { FileTab } from './file-tab.tsx'
import { TextTab } from './text-tab.tsx'

const MODES: { value: Mode; label: string }[] = [
  { value: 'file', label: 'Upload file' },
  { value: 'text', label: 'Paste text' },
  { value: 'ai', label: 'AI chats' },
]

const PHASE_TEXT = { extracting: 'Extracting text…', distilling: 'Distilling…', writing: 'Saving…' }

export function AddDialog() {
  const { isOpen, mode, phase, error } = useAddForm()
  const isBusy = phase !== null
  const problem = error && (
    <p role="alert" className="w-full text-sm wrap-anywhere text-danger">
      {error}
    </p>
  )
  return (
    <Dialog
      open={isOpen}
      onClose={closeAddForm}
      busy={isBusy}
      title="Add knowledge"
      description="Upload a document or paste text — it's distilled and saved to your base."
      width="md"
      // Below a long list of chats, nobody would see an error. The footer is always in view.
      footer={mode === 'ai' ? problem : <Footer />}
    >
      <Segments
        label="What to add"
        value={mode}
        options={MODES}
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
  const spaces = spacesOf(useKnowledge()).filter((name) => name !== SHARED_WIKI)
  const targets = [...new Set([...spaces, COMMON_WIKI, wiki])].sort(byCharacters)
  const isDone = phase === 'done'
  return (
    <div className="flex w-full items-center gap-3">
      <span className="text-muted">Add to</span>
      <Select
        label="Add to"
        value={wiki}
        options={targets.map((name) => ({ value: name, label: spaceName(name) }))}
        onChange={(next) => useAddForm.setState({ wiki: next })}
        disabled={phase !== null}
      />
      <span role="status" className="min-w-0 flex-1 truncate text-right text-sm text-muted">
        {phase && !isDone && PHASE_TEXT[phase]}
      </span>
      <Button
        variant="primary"
        busy={phase !== null && !isDone}
        icon={isDone && <Check size={14} />}
        onClick={() => void submit()}
      >
        {isDone ? 'Added' : 'Add to Knowledge'}
      </Button>
    </div>
  )
}
