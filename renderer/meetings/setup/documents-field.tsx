import { FileText, Paperclip } from 'lucide-react'
import { nameAt } from '../../app/chosen-documents.ts'
import { Removable } from '../../ui/removable.tsx'
import { pickDocs, removeDocument, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'

export function DocumentsField() {
  const documents = useSetup((setup) => setup.documents)
  return (
    <SetupRow label="Documents (optional)">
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
        <span className="truncate">Add documents — agenda, prior notes, anything</span>
      </button>
    </SetupRow>
  )
}
