/*
 * Lists the documents chosen for the meeting, with a button that adds more. The component keeps no
 * state: it reads paths from the setup store, and both adding and removing go through setup.ts,
 * which puts a new array in the store.
 */
import { FileText, Paperclip } from 'lucide-react'
import { nameAt } from '../../app/chosen-documents.ts'
import { useLanguage } from '../../ui/language.ts'
import { Removable } from '../../ui/removable.tsx'
import { pickDocs, removeDocument, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'

const TEXTS = {
  en: { label: 'Documents (optional)', add: 'Add documents — agenda, prior notes, anything' },
  zh: { label: '文档（可选）', add: '添加文档——议程、以前的笔记，什么都行' },
}

export function DocumentsField() {
  const { label, add } = TEXTS[useLanguage()]
  // These are full paths, of which the row shows just a name. pickDocs drops duplicates, so a path
  // can serve as the key.
  const documents = useSetup((setup) => setup.documents)
  return (
    <SetupRow label={label}>
      {documents.map((path) => (
        <Removable
          key={path}
          name={nameAt(path)}
          icon={<FileText size={13} className="shrink-0 text-muted" />}
          onRemove={() => removeDocument(path)}
        />
      ))}
      <button
        type="button"
        onClick={() => void pickDocs()}
        className="flex h-9 w-full items-center justify-center gap-2 rounded-md border border-dashed border-ink/20 px-3 text-muted transition-colors hover:border-ink/40 hover:text-ink"
      >
        <Paperclip size={13} className="shrink-0" aria-hidden />
        <span className="truncate">{add}</span>
      </button>
    </SetupRow>
  )
}
