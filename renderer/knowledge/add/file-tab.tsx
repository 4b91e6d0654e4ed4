import { FileText } from 'lucide-react'
import { useRef } from 'react'
import { DOC_ACCEPT, DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { useFileDrop } from '../../ui/use-file-drop.ts'
import { pickDocument, useAddForm } from './add-form.ts'

export function FileTab({ isBusy }: { isBusy: boolean }) {
  const document = useAddForm((form) => form.document)
  const picker = useRef<HTMLInputElement>(null)
  const pick = (files: FileList | null) => files?.[0] && !isBusy && pickDocument(files[0])
  const { isOver, target } = useFileDrop(pick)

  return (
    <div
      {...target}
      className={classes(
        'flex min-h-36 flex-col items-center justify-center gap-3 rounded-lg border border-dashed px-6 py-5 text-center text-muted transition-colors',
        isOver ? 'border-ink/50 bg-ink/4' : 'border-ink/20',
      )}
    >
      {document ? (
        <>
          <p className="flex max-w-full items-center gap-2 font-medium text-ink">
            <FileText size={15} className="shrink-0 text-muted" aria-hidden />
            <span className="truncate">{document.name}</span>
          </p>
          <LinkButton disabled={isBusy} onClick={() => useAddForm.setState({ document: null, error: null })}>
            Choose a different file
          </LinkButton>
        </>
      ) : (
        <>
          <p className="text-balance">Drop a document here — {DOC_FORMATS_LABEL}</p>
          <Button onClick={() => picker.current!.click()}>Browse…</Button>
        </>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        accept={DOC_ACCEPT}
        aria-label="Document"
        onChange={(event) => {
          pick(event.target.files)
          // The same file can be chosen again.
          event.target.value = ''
        }}
      />
    </div>
  )
}
