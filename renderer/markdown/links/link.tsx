/*
 * Renders a link in a Markdown text according to where it leads. readLink sorts the address into a
 * kind, and the kind decides the look, the tooltip and what a click does. Clicks that stay in the
 * app are handled here in place of the browser, while links to other sites open by themselves and
 * may have their real address shown behind them. Links to searches and pages also load a preview
 * when the pointer rests on them, which is drawn in a card beside the link.
 */
import { Paperclip } from 'lucide-react'
import { type MouseEvent, type ReactNode, useContext, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { decoded } from '../../../src/shared/link-parts.ts'
import { excerpt } from '../../../src/shared/text.ts'
import { asSearched } from '../../../src/shared/words/searchable.ts'
import { useApp } from '../../app/store.ts'
import { showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow, useLanguage } from '../../ui/language.ts'
import { TextContext } from '../text-context.ts'
import { type LinkTarget, readLink } from './link-target.ts'
import { loadPreview, type PagePreview } from './page-preview.ts'

const TEXTS = {
  en: {
    toMoment: 'Jump to this moment in the transcript',
    toSearch: 'Find this in Knowledge',
    toPage: 'Open this page',
    toHeading: 'Go to this heading',
    toFile: 'Open the original file',
    notOpened: "Couldn't open that file.",
    emptyPage: 'This page is empty so far.',
  },
  zh: {
    toMoment: '跳到转写中的这一刻',
    toSearch: '在知识库中查找',
    toPage: '打开这个页面',
    toHeading: '转到这个标题',
    toFile: '打开原文件',
    notOpened: '没能打开这个文件。',
    emptyPage: '这个页面还是空的。',
  },
}

const IN_KNOWLEDGE = 'underline decoration-ink/40 decoration-dotted underline-offset-3 hover:decoration-ink'

/**
 * The context decides much of the result: without an assetBase, readLink returns no headings or
 * files, and without onTimeLink a time can't be clicked.
 */
export function Link({ href = '', children }: { href?: string; children?: ReactNode }) {
  const { assetBase, onTimeLink } = useContext(TextContext)
  const target = readLink(href, assetBase)
  const texts = TEXTS[useLanguage()]

  switch (target.kind) {
    case 'time':
      if (!onTimeLink) return <span className="text-sm text-faint">{children}</span>
      return (
        <a
          href={href}
          title={texts.toMoment}
          onClick={inPage(() => onTimeLink(target.time))}
          className="rounded-sm bg-ink/6 px-1 py-0.5 font-mono text-xs text-muted transition-colors hover:bg-ink/10 hover:text-ink"
        >
          {children}
        </a>
      )
    // The store is read at the click and not subscribed to, so its changes don't render every link
    // again. The wiki is undefined if the text has no assetBase.
    case 'search':
      return (
        <KnowledgeLink
          {...{ href, target }}
          title={texts.toSearch}
          onOpen={() => useApp.getState().openWikiSearch(target.query, target.wiki)}
        >
          {children}
        </KnowledgeLink>
      )
    case 'page':
      return (
        <KnowledgeLink
          {...{ href, target }}
          title={texts.toPage}
          onOpen={() => useApp.getState().openWikiPage(target.wiki, target.relPath)}
        >
          {children}
        </KnowledgeLink>
      )
    case 'heading':
      return (
        <a
          href={href}
          title={texts.toHeading}
          onClick={inPage((link) => showHeading(link, target.heading))}
          className={IN_KNOWLEDGE}
        >
          {children}
        </a>
      )
    case 'file':
      return (
        <a
          href={href}
          title={texts.toFile}
          onClick={inPage(() => void openFile(target))}
          className="inline-flex max-w-full items-center gap-1 rounded-sm border border-line bg-card px-1.5 align-baseline text-base text-ink transition-colors hover:bg-ink/5"
        >
          <Paperclip size={12} className="shrink-0 text-faint" aria-hidden />
          <span className="truncate">{children}</span>
        </a>
      )
    // The browser follows this link itself, so the click is only kept from the elements around it.
    // The address is spelled out only in texts without an assetBase.
    case 'outside':
      return (
        <>
          <a
            href={target.url}
            target="_blank"
            rel="noopener noreferrer"
            onClick={(event) => event.stopPropagation()}
            className="text-accent underline decoration-accent/40 underline-offset-2 hover:decoration-accent"
          >
            {children}
          </a>
          {!assetBase && <HiddenTarget url={target.url} words={children} />}
        </>
      )
    // The address remains readable in the tooltip, though nothing can be clicked.
    case 'inert':
      return <span title={href}>{children}</span>
  }
}

/** So much is shown of each end of a long address, which would hide the answer. */
const PLACE_CHARS = 100

/** Where a link in an answer leads, unless its words say that: a mail may have made the assistant call it "your bank". */
export function HiddenTarget({ url, words }: { url: string; words: ReactNode }) {
  // This can't throw for a target from readLink, which calls an address "outside" only after it
  // could be parsed.
  const { host, pathname, search, hash, searchParams } = new URL(url)
  // A link that writes a mail has no host, and may name others who get it.
  const others = ['to', 'cc', 'bcc'].flatMap((field) => searchParams.getAll(field))
  const place = host
    ? host + decoded(pathname + search + hash).replace(/^\/$/, '')
    : [decoded(pathname), ...others].filter(Boolean).join(', ')
  // People read the beginning of an address, and "https://your-bank.example@eve.example" leads to Eve.
  const said = [words]
    .flat()
    .join('')
    .toLowerCase()
    .replace(/^https?:\/\/|\/$/g, '')
  // What stands behind the host may tell the site something, such as a code from the user's mail.
  if (said === place.toLowerCase().replace(/\/$/, '')) return null
  // The two ends are used only above 200 characters, so they never overlap. Of 250 characters, the
  // ranges 0 to 100 and 150 to 250 are taken.
  const [start, end] = [
    excerpt(place, 0, PLACE_CHARS),
    excerpt(place, place.length - PLACE_CHARS, place.length),
  ]
  const shown = place.length > 2 * PLACE_CHARS ? `${start}…${end}` : place
  return <span className="text-sm break-all text-faint"> ({shown})</span>
}

/**
 * Handles a click on a link in place of the browser. Elements around the link don't get the click: a summary would open its
 * editor.
 */
function inPage(open: (link: HTMLElement) => void) {
  return (event: MouseEvent<HTMLElement>) => {
    // Without this, the browser would follow the href, which is an address only readLink
    // understands or a path relative to the wiki page.
    event.preventDefault()
    event.stopPropagation()
    // This is the link itself, even if the click hit an icon or a word inside it.
    open(event.currentTarget)
  }
}

/**
 * Looks only in the article around the link, and goes to the first heading with the same words.
 * Without an article or a match, nothing happens.
 */
function showHeading(link: HTMLElement, wanted: string): void {
  const headings = link.closest('article')?.querySelectorAll('h1, h2, h3, h4, h5, h6') ?? []
  const heading = [...headings].find(({ textContent }) => wordsOf(textContent) === wordsOf(wanted))
  heading?.scrollIntoView()
}

/** An address has "-" in place of spaces, and leaves out other signs. */
const wordsOf = (heading: string) =>
  asSearched(heading)
    .match(/[\p{L}\p{M}\p{N}]+/gu)
    ?.join(' ')

/**
 * Failures are caught here because the click handler doesn't wait for the promise. The language is
 * read by a plain call, since a hook can't be used outside rendering.
 */
async function openFile({ wiki, relPath }: { wiki: string; relPath: string }) {
  try {
    await ombrel.wiki.openFile({ wiki, relPath })
  } catch (error) {
    showFailure(error, TEXTS[languageNow()].notOpened)
  }
}

const HOVER_WAIT_MS = 250

interface KnowledgeLinkProps {
  href: string
  target: LinkTarget
  title: string
  onOpen: () => void
  children: ReactNode
}

/**
 * The rectangle of the link serves both as the sign that the pointer is on it and as the place for
 * the card. It is measured once, on entering. The tooltip is dropped while a preview exists, so
 * that the two don't cover each other.
 */
function KnowledgeLink({ href, target, title, onOpen, children }: KnowledgeLinkProps) {
  const [hovered, setHovered] = useState<DOMRect | null>(null)
  const [preview, setPreview] = useState<PagePreview | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the target follows from the address
  useEffect(() => {
    if (!hovered) return
    // Clearing the timer doesn't stop a preview that is already loading. This flag keeps a late
    // result from showing after the pointer has left or the address has changed.
    let left = false
    const timer = setTimeout(async () => {
      const loaded = await loadPreview(target)
      if (!left) setPreview(loaded)
    }, HOVER_WAIT_MS)
    return () => {
      left = true
      clearTimeout(timer)
      // Otherwise the next hover would show the old preview at once, without the wait.
      setPreview(null)
    }
  }, [hovered, href])

  return (
    <>
      <a
        href={href}
        title={preview ? undefined : title}
        onMouseEnter={(event) => setHovered(event.currentTarget.getBoundingClientRect())}
        onMouseLeave={() => setHovered(null)}
        onClick={inPage(() => {
          // Ends the hover on a click too, so that a card doesn't stay or appear over what was
          // opened.
          setHovered(null)
          onOpen()
        })}
        className={IN_KNOWLEDGE}
      >
        {children}
      </a>
      {hovered && preview && createPortal(<PreviewCard link={hovered} preview={preview} />, document.body)}
    </>
  )
}

/**
 * Sizes in pixels. The room is the space wanted below a link, not the measured height of the card.
 */
const CARD = { width: 320, gap: 6, margin: 8, room: 220 }

function PreviewCard({ link, preview }: { link: DOMRect; preview: PagePreview }) {
  const { emptyPage } = TEXTS[useLanguage()]
  // Keeps the card inside the window: at a width of 1000, left is at most 664, so the card ends at
  // 984. In a very narrow window the left margin wins.
  const left = Math.max(CARD.margin, Math.min(link.left, window.innerWidth - CARD.width - 2 * CARD.margin))
  // In a window 800 high, a link that ends below 580 gets its card above.
  const isAbove = link.bottom > window.innerHeight - CARD.room
  // Above the link, the card is placed by its bottom edge, so its height needn't be known: a link
  // at 700 of 800 gives a bottom of 106. Both places count from the window, as the rectangle and
  // the fixed position do.
  const place = isAbove
    ? { left, bottom: window.innerHeight - link.top + CARD.gap }
    : { left, top: link.bottom + CARD.gap }
  // The card ignores the pointer, so it can't come between the pointer and what lies under it.
  return (
    <div
      className="pointer-events-none fixed z-lightbox animate-fade rounded-lg bg-card px-3.5 py-3 shadow-float"
      style={{ ...place, width: CARD.width }}
    >
      <p className="truncate font-medium text-ink">{preview.title}</p>
      <p className="mt-1 line-clamp-6 text-sm text-muted">{preview.text || emptyPage}</p>
    </div>
  )
}
