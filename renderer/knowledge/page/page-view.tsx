import { BookOpen, Copy, Share2 } from 'lucide-react'
import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { DOC_SECTION, pageKey, SHARED_WIKI, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { ShareDialog } from '../../sharing/share-dialog.tsx'
import { followWhoHasIt, showShareDialog } from '../../sharing/who-has-it.ts'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { Menu, MenuItem } from '../../ui/overlays/menu.tsx'
import { copyTargets } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { COPY_TO_OWN, copyPage } from '../page-actions.ts'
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
import { ShareLine } from './share-line.tsx'
import { TagEditor } from './tags.tsx'

const TEXTS = {
  en: {
    nothingOpen: 'Select a page to read it.',
    unreadable: "Couldn't read this page.",
    loading: 'Loading…',
    sharedBy: (name?: string) => `Shared by ${name ?? 'someone'}`,
    updated: (day: string) => `updated ${day}`,
    readOnly: 'read-only',
    cancel: 'Cancel',
    save: 'Save',
    saving: 'Saving…',
    notSaved: "Couldn't save — try again.",
    share: 'Share',
    aboutSharing: 'Share this page with people by email',
    openMeeting: 'Open in Meetings',
    aboutMeeting: 'The meeting itself — full transcript, notes, action items',
    edit: 'Edit',
  },
  zh: {
    nothingOpen: '选择一个页面来阅读。',
    unreadable: '没能读取这个页面。',
    loading: '加载中…',
    sharedBy: (name?: string) => (name ? `由 ${name} 分享` : '由他人分享'),
    updated: (day: string) => `更新于 ${day}`,
    readOnly: '只读',
    cancel: '取消',
    save: '保存',
    saving: '正在保存…',
    notSaved: '没能保存，请重试。',
    share: '分享',
    aboutSharing: '通过邮件把这个页面分享给别人',
    openMeeting: '在「会议」中打开',
    aboutMeeting: '会议本身——完整转写、笔记和行动项',
    edit: '编辑',
  },
}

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
  const texts = TEXTS[useLanguage()]
  const hasPages = useKnowledge(({ pages }) => pages !== null && pages.length > 0)
  if (!hasPages) return null
  return (
    <div className="flex h-full flex-col items-center justify-center gap-3 text-muted">
      <BookOpen size={26} strokeWidth={1.5} aria-hidden className="text-faint" />
      {texts.nothingOpen}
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
  const language = useLanguage()
  const texts = TEXTS[language]
  const pane = useRef<HTMLDivElement>(null)
  // The page gets the focus when it opens, so that the arrow keys scroll it.
  useLayoutEffect(() => takeFocus(pane.current!), [])
  const { wiki, relPath } = page
  useEffect(() => {
    // What others share with the user can't be shared further.
    if (!isShared) return followWhoHasIt({ kind: 'page', wiki, relPath })
  }, [isShared, wiki, relPath])
  return (
    <div ref={pane} tabIndex={-1} className="h-full overflow-y-auto outline-none">
      <article className="mx-auto w-full max-w-176 px-8 pt-7 pb-14">
        <header className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
          <div className="min-w-48 flex-1">
            <h1 className="text-2xl font-semibold wrap-anywhere text-ink select-text">
              {displayTitle(page)}
            </h1>
            <p className="mt-1 text-sm text-faint">{captionOf(page, head, language)}</p>
          </div>
          {/* They have their room from the beginning, since a long title would otherwise get another line when they appear. */}
          <div className={classes('shrink-0', text === null && !isEditing && 'invisible')}>
            {isShared ? <CopyButton page={page} ownSpaces={ownSpaces} /> : <Actions page={page} />}
          </div>
        </header>
        {text === null && !hasFailed ? (
          <p className="mt-6 animate-late text-read text-muted">{texts.loading}</p>
        ) : (
          <>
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
                  <PropertiesPanel pageId={pageKey(page)} meta={head.meta} onSet={saveProperty} />
                </>
              )}
            </div>
            <div className="mt-6">
              {isEditing ? (
                <BodyEditor />
              ) : text === null ? (
                <p className="text-read text-muted">{texts.unreadable}</p>
              ) : (
                <ReaderText page={page} text={text} locate={locate} />
              )}
            </div>
          </>
        )}
        <Mentions />
      </article>
      <ShareDialog title={displayTitle(page)} />
    </div>
  )
}

function captionOf(page: WikiPageMeta, head: Head | null, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  const { shared_by: sharer, updated, source } = head?.meta ?? {}
  if (page.wiki === SHARED_WIKI) {
    const parts = [
      texts.sharedBy(sharer),
      updated && texts.updated(shortDateIn(language, updated)),
      texts.readOnly,
    ]
    return parts.filter(Boolean).join(' · ')
  }
  const origin = page.section === DOC_SECTION && source !== 'manual input' && source
  const day = texts.updated(shortDateIn(language, page.mtime))
  return [pageKind(page, language).label, origin, day].filter(Boolean).join(' · ')
}

function Actions({ page }: { page: WikiPageMeta }) {
  const isEditing = useOpenPage((open) => open.draft !== null)
  const saveState = useOpenPage((open) => open.saveState)
  const wasEditing = useRef(false)
  if (isEditing) wasEditing.current = true
  const texts = TEXTS[useLanguage()]
  if (isEditing) {
    return (
      <div className="grid justify-items-end gap-1.5">
        <div className="flex gap-2">
          <Button disabled={saveState === 'saving'} onClick={cancelBody}>
            {texts.cancel}
          </Button>
          <Button variant="primary" busy={saveState === 'saving'} onClick={() => void saveBody()}>
            {saveState === 'saving' ? texts.saving : texts.save}
          </Button>
        </div>
        {saveState === 'failed' && (
          <p role="alert" className="text-sm text-danger">
            {texts.notSaved}
          </p>
        )}
      </div>
    )
  }
  return (
    <div className="flex gap-2">
      <Button icon={<Share2 size={14} />} title={texts.aboutSharing} onClick={() => showShareDialog()}>
        {texts.share}
      </Button>
      {categoryOf(page) === 'Meetings' && (
        <Button title={texts.aboutMeeting} onClick={() => void openMeetingOf(page)}>
          {texts.openMeeting}
        </Button>
      )}
      <Button ref={wasEditing.current ? takeFocus : undefined} onClick={editBody}>
        {texts.edit}
      </Button>
    </div>
  )
}

/** Copies a page that somebody shares, which the user can't change, into one of their own wikis. */
function CopyButton({ page, ownSpaces }: { page: WikiPageMeta; ownSpaces: string[] }) {
  const language = useLanguage()
  return (
    <Menu trigger={<Button icon={<Copy size={14} />}>{COPY_TO_OWN[language]}</Button>}>
      {copyTargets(ownSpaces).map((space) => (
        <MenuItem key={space} onSelect={() => void copyPage(page, space)}>
          {spaceName(space, language)}
        </MenuItem>
      ))}
    </Menu>
  )
}
