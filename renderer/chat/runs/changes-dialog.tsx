// Shows line by line what an agent has changed. Only the lines in view are drawn, since there may be tens of thousands.

import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type { RunFileDiff } from '../../../src/shared/contract/workspaces.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { classes } from '../../ui/classes.ts'
import { LongList } from '../../ui/long-list.tsx'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { type DiffRow, diffRows } from './diff-rows.ts'

/**
 * The keys `missing`, `binary`, `tooLarge` and `same` are the values that a note row carries, and
 * `Row` looks them up directly. A new kind of note in `DiffRow` needs a text here in both
 * languages.
 */
const TEXTS = {
  en: {
    title: 'Changes',
    failed: "Couldn't read this run's changes.",
    loading: 'Comparing…',
    empty: 'Nothing to show.',
    kinds: { added: 'new', deleted: 'deleted', modified: 'modified' },
    missing: 'The copy behind this diff has been cleaned up',
    binary: 'Binary file',
    tooLarge: 'Too large to show line by line',
    same: 'No textual change',
  },
  zh: {
    title: '改动',
    failed: '这次的改动读不出来了。',
    loading: '正在比对…',
    empty: '没有可显示的改动。',
    kinds: { added: '新建', deleted: '已删', modified: '修改' },
    missing: '这份对照已经清理掉了，看不了',
    binary: '二进制文件',
    tooLarge: '文件太大，不按行显示',
    same: '内容没变',
  },
}

/**
 * The list places rows by these heights without measuring them here, so they have to match the
 * classes below: `h-5` for a line or a note, `h-11` for the head of a file, at the usual root font
 * size of 16 px.
 */
const LINE_PX = 20
const HEAD_PX = 44
/**
 * An index is enough as a key, since the rows are rebuilt as a whole from the answer and never
 * reordered.
 */
const keyOf = (_: DiffRow, index: number) => String(index)
const heightOf = (row: DiffRow) =>
  row.kind === 'file' ? HEAD_PX : row.kind === 'lines' ? row.lines.length * LINE_PX : LINE_PX

interface ChangesDialogProps {
  runId: string
  title: string
  language: InterfaceLanguage
  onClose: () => void
}

export function ChangesDialog({ runId, title, language, onClose }: ChangesDialogProps) {
  // Null means that the answer is still awaited. An empty array is an answer too, with its own
  // message.
  const [files, setFiles] = useState<RunFileDiff[] | 'failed' | null>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const texts = TEXTS[language]
  // What `takeAnswer` returns becomes the cleanup of the effect, which runs when the dialog goes
  // away or is given another run.
  useEffect(() => takeAnswer(ombrel.workspaces.runDiff(runId), setFiles, () => setFiles('failed')), [runId])
  // Becomes false once there are files, and then no paragraph is drawn above the lines.
  const message =
    files === null ? texts.loading : files === 'failed' ? texts.failed : files.length === 0 && texts.empty
  return (
    <Dialog
      open
      lang={language}
      width="lg"
      title={texts.title}
      description={<span className="block truncate">{title}</span>}
      onClose={onClose}
    >
      {/* The area is there before its lines, so that it gets the focus and the arrow keys scroll it. */}
      <section
        ref={scroller}
        aria-label={texts.title}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to scroll it too
        tabIndex={0}
        className="max-h-[calc(100vh-254px)] overflow-auto rounded-lg border border-line bg-card"
      >
        {message && <p className="px-3 py-2 text-muted">{message}</p>}
        {Array.isArray(files) && files.length > 0 && (
          <Lines files={files} scroller={scroller} language={language} />
        )}
      </section>
    </Dialog>
  )
}

interface LinesProps {
  files: RunFileDiff[]
  scroller: RefObject<HTMLDivElement | null>
  language: InterfaceLanguage
}

/**
 * The scrolling element belongs to the dialog and is only handed through, since the list has to
 * know which part of it is in view.
 */
function Lines({ files, scroller, language }: LinesProps) {
  // Splitting long diffs is costly, so it happens once for each answer and not on every redraw.
  const rows = useMemo(() => diffRows(files), [files])
  return (
    <LongList
      items={rows}
      keyOf={keyOf}
      rowHeight={heightOf}
      scroller={scroller}
      className="w-max min-w-full pb-2 select-text"
    >
      {(row) => <Row row={row} language={language} />}
    </LongList>
  )
}

/**
 * Looked up by the first character of a line. Unchanged lines start with a space, find nothing
 * here and get the muted tone, as does an empty line, which has no first character.
 */
const TONES: Record<string, string> = {
  '+': 'bg-success/12 text-ink',
  '-': 'bg-danger/10 text-ink',
  '@': 'text-faint',
}

/**
 * A block gives up to 25 elements without a wrapper. Each has a fixed height, and an empty line is
 * drawn as a space, so that their sum stays what `heightOf` has promised.
 */
function Row({ row, language }: { row: DiffRow; language: InterfaceLanguage }) {
  if (row.kind === 'file') return <FileHead file={row.file} language={language} />
  if (row.kind === 'note') return <p className="h-5 px-3 text-muted">{TEXTS[language][row.note]}</p>
  return row.lines.map((text, at) => (
    <pre
      // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change
      key={at}
      className={classes('h-5 px-3 font-mono text-sm leading-5', TONES[text[0] ?? ''] ?? 'text-muted')}
    >
      {text || ' '}
    </pre>
  ))
}

/**
 * The head sticks to the left edge, so the path stays readable while long lines are scrolled
 * sideways.
 */
function FileHead({ file, language }: { file: RunFileDiff; language: InterfaceLanguage }) {
  const { path, kind, binary, tooLarge, added, removed } = file
  // With 3 lines added and none removed, the head says "+3 −0". With neither, the counts are left
  // out.
  const hasCounts = !binary && !tooLarge && added + removed > 0
  return (
    <h3 className="sticky left-0 flex h-11 w-fit items-end gap-2 px-3 pb-1.5">
      <span className="font-mono text-sm font-medium text-ink">{path}</span>
      <span className="text-sm text-muted">
        {TEXTS[language].kinds[kind]}
        {hasCounts && ` · +${added} −${removed}`}
      </span>
    </h3>
  )
}
