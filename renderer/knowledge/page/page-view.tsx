import { BookOpen, Copy, Share2 } from 'lucide-react'
import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { shortDate } from '../../../src/shared/dates/day-labels.ts'
import { DOC_SECTION, pageKey, SHARED_WIKI, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { ShareDialog } from '../../sharing/share-dialog.tsx'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { Menu, MenuItem } from '../../ui/overlays/menu.tsx'
import { copyTargets } from '../knowledge-state.ts'
import { copyPage } from '../list/page-actions.ts'
import { categoryOf, displayTitle, pageKind } from '../page-kinds.ts'
import { BodyEditor } from './body-editor.tsx'
import { cancelBody, editBody, saveBody } from './body-edits.ts'
import { addTag, removeTag, saveProperty } from './head-edits.ts'
import { JournalDays } from './journal-days.tsx'
import type { JournalDay } from './journal-rules.ts'
import { Mentions } from './mentions.tsx'
import { openMeetingOf } from './open-meeting.ts'
import { type Head, headOf, loadEntities, showPage, useOpenPage } from './page-state.ts'
import { PropertiesPanel } from './properties.tsx'
import { ReaderText } from './reader-text.tsx'
import { followShare, takeShare, usePageShare } from './share.ts'
import { ShareLine } from './share-line.tsx'
import { TagEditor } from './tags.tsx'

interface PageViewProps {
  page: WikiPageMeta | null
  /** A word to scroll to. */
  locate: string | null
  /** The tags of all pages, sorted. */
  knownTags: string[]
  /** The days that have a journal page, the earliest first. */
  journalDays: JournalDay[]
  /** The wikis of the user, into which shared pages can be copied. */
  ownSpaces: string[]
}

/** Shows a page, which can be edited here. */
export function PageView({ page, ...props }: PageViewProps) {
  const shown = useOpenPage((open) => open.page)
  // A layout effect runs before anything is painted, so the text of the last page never appears under the new title.
  useLayoutEffect(() => showPage(page), [page])
  useLayoutEffect(() => {
    void loadEntities()
    return () => showPage(null)
  }, [])

  if (!page) return <NothingOpen />
  if (!shown) return null
  return <Page key={pageKey(shown)} page={shown} {...props} />
}

function NothingOpen() {
  return (
    <div className="flex h-full flex-col items-center justify-center gap-3 text-muted">
      <BookOpen size={26} strokeWidth={1.5} aria-hidden className="text-faint" />
      Select a page to read it.
    </div>
  )
}

function Page({ page, locate, knownTags, journalDays, ownSpaces }: PageViewProps & { page: WikiPageMeta }) {
  const text = useOpenPage((open) => open.text)
  const tags = useOpenPage((open) => open.tags)
  const meta = useOpenPage((open) => open.meta)
  const head = useMemo(() => headOf({ text, tags, meta }), [text, tags, meta])
  const hasFailed = useOpenPage((open) => open.hasFailed)
  const isEditing = useOpenPage((open) => open.draft !== null)
  const isShared = page.wiki === SHARED_WIKI
  const pane = useRef<HTMLDivElement>(null)
  // The page gets the focus when it opens, so that the arrow keys scroll it.
  useLayoutEffect(() => takeFocus(pane.current!), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page has a component of its own
  useEffect(() => followShare(page), [])
  return (
    <div ref={pane} tabIndex={-1} className="h-full overflow-y-auto outline-none">
      <article className="mx-auto w-full max-w-176 px-8 pt-7 pb-14">
        <header className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
          <h1 className="min-w-48 flex-1 text-2xl font-semibold wrap-anywhere text-ink select-text">
            {displayTitle(page)}
          </h1>
          {(text !== null || isEditing) &&
            (isShared ? <CopyButton page={page} ownSpaces={ownSpaces} /> : <Actions page={page} />)}
        </header>
        <p className="mt-1 text-sm text-faint">{captionOf(page, head)}</p>
        <div className="mt-3 grid gap-2 empty:hidden">
          <ShareLine />
          <JournalDays page={page} days={journalDays} />
          {head && !isShared && (
            <>
              <TagEditor
                tags={head.tags}
                knownTags={knownTags}
                onAdd={(tag) => void addTag(tag)}
                onRemove={(tag) => void removeTag(tag)}
              />
              <PropertiesPanel meta={head.meta} onSet={(key, value) => void saveProperty(key, value)} />
            </>
          )}
        </div>
        <div className="mt-6">
          {isEditing ? (
            <BodyEditor />
          ) : text === null ? (
            <p className="text-read text-muted">{hasFailed ? "Couldn't read this page." : 'Loading…'}</p>
          ) : (
            <ReaderText page={page} text={text} locate={locate} />
          )}
        </div>
        <Mentions />
      </article>
      <SharePage title={displayTitle(page)} />
    </div>
  )
}

function captionOf(page: WikiPageMeta, head: Head | null): string {
  const { shared_by: sharer, updated, source } = head?.meta ?? {}
  if (page.wiki === SHARED_WIKI) {
    const parts = [
      `Shared by ${sharer ?? 'someone'}`,
      updated && `updated ${shortDate(updated)}`,
      'read-only',
    ]
    return parts.filter(Boolean).join(' · ')
  }
  const origin = page.section === DOC_SECTION && source !== 'manual input' && source
  return [pageKind(page).label, origin, `updated ${shortDate(page.mtime)}`].filter(Boolean).join(' · ')
}

function Actions({ page }: { page: WikiPageMeta }) {
  const isEditing = useOpenPage((open) => open.draft !== null)
  const saveState = useOpenPage((open) => open.saveState)
  if (isEditing) {
    return (
      <div className="grid shrink-0 justify-items-end gap-1.5">
        <div className="flex gap-2">
          <Button disabled={saveState === 'saving'} onClick={cancelBody}>
            Cancel
          </Button>
          <Button variant="primary" busy={saveState === 'saving'} onClick={() => void saveBody()}>
            {saveState === 'saving' ? 'Saving…' : 'Save'}
          </Button>
        </div>
        {saveState === 'failed' && (
          <p role="alert" className="text-sm text-danger">
            Couldn't save — try again.
          </p>
        )}
      </div>
    )
  }
  return (
    <div className="flex shrink-0 gap-2">
      <Button
        icon={<Share2 size={14} />}
        title="Share this page with people by email"
        onClick={() => usePageShare.setState({ isDialogOpen: true })}
      >
        Share
      </Button>
      {categoryOf(page) === 'Meetings' && (
        <Button
          title="The meeting itself — full transcript, notes, action items"
          onClick={() => void openMeetingOf(page)}
        >
          Open in Meetings
        </Button>
      )}
      <Button onClick={editBody}>Edit</Button>
    </div>
  )
}

function SharePage({ title }: { title: string }) {
  const { target, share, isKnown, isDialogOpen } = usePageShare()
  if (!target || !isKnown || !isDialogOpen) return null
  return (
    <ShareDialog
      target={target}
      title={title}
      existing={share}
      onClose={() => usePageShare.setState({ isDialogOpen: false })}
      onDone={(record) => takeShare(target, record)}
    />
  )
}

/** Copies a page that somebody shares, which the user can't change, into one of their own wikis. */
function CopyButton({ page, ownSpaces }: { page: WikiPageMeta; ownSpaces: string[] }) {
  return (
    <Menu trigger={<Button icon={<Copy size={14} />}>Copy to my wiki</Button>}>
      {copyTargets(ownSpaces).map((space) => (
        <MenuItem key={space} onSelect={() => void copyPage(page, space)}>
          {spaceName(space)}
        </MenuItem>
      ))}
    </Menu>
  )
}
