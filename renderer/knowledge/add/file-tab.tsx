/*
 * Shows the file part of the add form: an area for dropping that turns into a list once documents
 * are chosen. Dropped files and files from the dialog go through the same function, pick, to
 * pickDocuments. What is displayed follows the documents in the useAddForm store, so emptying them
 * there brings the first view back.
 */
import { FileText } from 'lucide-react'
import { useRef } from 'react'
import { DOC_ACCEPT, DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { useFileDrop } from '../../ui/behaviour/use-file-drop.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { pickDocuments, useAddForm } from './add-form.ts'

/**
 * The button reads “other” for a single chosen document and “others” from two on.
 */
const TEXTS = {
  en: {
    drop: `Drop documents here — ${DOC_FORMATS_LABEL}`,
    browse: 'Browse…',
    documents: 'Documents',
    chosen: 'Chosen',
    other: 'Choose a different file',
    others: 'Choose different files',
  },
  zh: {
    drop: `把文档拖到这里——${DOC_FORMATS_LABEL}`,
    browse: '浏览…',
    documents: '文档',
    chosen: '已选择',
    other: '换一个文件',
    others: '换其他文件',
  },
}

export function FileTab({ isBusy }: { isBusy: boolean }) {
  // Selects the documents alone, so that typing a title or text in the same store doesn't render
  // this again.
  const documents = useAddForm((form) => form.documents)
  const texts = TEXTS[useLanguage()]
  // The input stays hidden and mounted in both views; Browse opens the system's file dialog by
  // clicking it.
  const picker = useRef<HTMLInputElement>(null)
  // While the form is busy, new files are ignored here, whichever way they come.
  const pick = (files: Iterable<File>) => !isBusy && void pickDocuments(files)
  const { isOver, target } = useFileDrop(pick)

  return (
    <div
      {...target}
      className={classes(
        'flex min-h-36 flex-col items-center justify-center gap-3 rounded-lg border border-dashed px-6 py-5 text-center text-muted transition-colors',
        isOver ? 'border-ink/50 bg-ink/4' : 'border-ink/20',
      )}
    >
      {documents.length > 0 ? (
        <>
          <ul aria-label={texts.chosen} className="flex max-h-40 max-w-full flex-col gap-1 overflow-y-auto">
            {documents.map(({ name, path }) => (
              <li key={path} className="flex items-center gap-2 font-medium text-ink">
                <FileText size={15} className="shrink-0 text-muted" aria-hidden />
                <span className="truncate">{name}</span>
              </li>
            ))}
          </ul>
          <LinkButton disabled={isBusy} onClick={() => useAddForm.setState({ documents: [], error: null })}>
            {documents.length > 1 ? texts.others : texts.other}
          </LinkButton>
        </>
      ) : (
        <>
          <p className="text-balance">{texts.drop}</p>
          <Button onClick={() => picker.current!.click()}>{texts.browse}</Button>
        </>
      )}
      <input
        ref={picker}
        type="file"
        hidden
        multiple
        accept={DOC_ACCEPT}
        aria-label={texts.documents}
        onChange={(event) => {
          // Copied into an array first, because clearing the value below empties the input's own
          // list, which pickDocuments may still need.
          pick([...event.target.files!])
          // Without this, choosing the same files again would not count as a change.
          event.target.value = ''
        }}
      />
    </div>
  )
}
