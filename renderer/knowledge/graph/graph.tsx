/*
 * Asks the core for the graph once when the view mounts, merges twins in the answer, and then
 * shows either a message or the canvas. React draws only the frame around the canvas: `runGraph`
 * does the drawing and listens to the pointer and keys, and reports back through two callbacks.
 * One becomes the text that screen readers announce, the other opens a page in the parent.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { KnowledgeGraph } from '../../../src/shared/contract/wiki.ts'
import { counted } from '../../../src/shared/counts.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { useLanguage } from '../../ui/language.ts'
import { UNREADABLE } from '../known-pages.ts'
import { KIND_COLOR } from './draw.ts'
import type { Node } from './layout.ts'
import { mergeTwins } from './merge-twins.ts'
import { runGraph } from './run-graph.ts'

const TEXTS = {
  en: {
    empty:
      'The graph appears once meetings and captures start mentioning your people and projects — hold a few meetings and it will grow on its own.',
    about:
      'Graph of people, projects and the pages that mention them. The arrow keys go through them, Enter opens one.',
    kinds: { person: 'person', project: 'project', meeting: 'meeting', journal: 'journal', doc: 'doc' },
    pointed: (title: string, kind: string, links: number) => `${title}, ${kind}, ${counted(links, 'link')}`,
  },
  zh: {
    empty: '会议和存入的内容提到人物、项目后，这里就会出现图谱——开几次会，它会自己长出来。',
    about: '人物、项目和提到它们的页面组成的图谱。用方向键逐个查看，按回车打开。',
    kinds: { person: '人物', project: '项目', meeting: '会议', journal: '日志', doc: '文档' },
    // Chinese nouns don't change with the number, so this needs no `counted`.
    pointed: (title: string, kind: string, links: number) => `${title}，${kind}，${links} 个链接`,
  },
}

interface KnowledgeGraphViewProps {
  /**
   * For a node merged from several wikis, this gets the wiki and path of the page that came first
   * in the list.
   */
  onOpen: (wiki: string, relPath: string) => void
}

/** Shows people and projects, and the latest pages that mention them, as a graph. */
export function KnowledgeGraphView({ onOpen }: KnowledgeGraphViewProps) {
  // Null while waiting for the answer, which shows nothing rather than the text for an empty
  // graph.
  const [graph, setGraph] = useState<KnowledgeGraph | 'failed' | null>(null)
  const language = useLanguage()
  useEffect(() => {
    return takeAnswer(
      ombrel.wiki.graph(),
      (found) => setGraph(mergeTwins(found)),
      () => setGraph('failed'),
    )
  }, [])

  if (!graph) return null
  if (graph === 'failed') return <NothingToDraw>{UNREADABLE[language]}</NothingToDraw>
  // Keeps graphs without nodes away from `Canvas`, whose arrow keys need at least one node to go
  // to.
  if (graph.nodes.length === 0) return <NothingToDraw>{TEXTS[language].empty}</NothingToDraw>
  return <Canvas graph={graph} onOpen={onOpen} />
}

function NothingToDraw({ children }: { children: ReactNode }) {
  return (
    <p className="mx-auto flex h-full max-w-100 items-center text-center text-read text-balance text-muted">
      {children}
    </p>
  )
}

const LEGEND = ['person', 'project', 'meeting', 'doc'] as const

function Canvas({ graph, onOpen }: KnowledgeGraphViewProps & { graph: KnowledgeGraph }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Holds the latest callback, so that the effect below needn't depend on it. Otherwise a parent
  // that passes a new function at each render would restart the graph, and the places of the nodes
  // and the zoom would be lost.
  const open = useRef(onOpen)
  open.current = onOpen
  const [pointed, setPointed] = useState<Node | null>(null)
  const texts = TEXTS[useLanguage()]

  // Only a new graph starts this again; `setPointed` renders the component but leaves the running
  // graph alone. The function that `runGraph` returns serves as the cleanup. An id such as
  // "work/wiki/a.md" is split at its first slash, into "work" and "wiki/a.md".
  useEffect(
    () =>
      runGraph(canvas.current!, graph, {
        onPoint: setPointed,
        // The id is "<wiki>/<relPath>", and the name of a wiki contains no slash.
        onOpen: ({ id }) => open.current(id.slice(0, id.indexOf('/')), id.slice(id.indexOf('/') + 1)),
      }),
    [graph],
  )
  return (
    <div className="relative h-full">
      {/* biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: with this role, screen readers pass the arrow keys on */}
      <canvas
        ref={canvas}
        tabIndex={0}
        role="application"
        aria-label={texts.about}
        className="block size-full touch-none -outline-offset-2"
      />
      <p role="status" className="sr-only">
        {pointed && texts.pointed(pointed.title, texts.kinds[pointed.kind], pointed.degree)}
      </p>
      <ul className="pointer-events-none absolute bottom-3 left-3 flex gap-4 rounded-md bg-surface/80 px-2 py-1 text-sm text-muted">
        {LEGEND.map((kind) => (
          <li key={kind} className="flex items-center gap-1.5">
            <span className="size-2 rounded-full" style={{ background: KIND_COLOR[kind] }} />
            {texts.kinds[kind]}
          </li>
        ))}
      </ul>
    </div>
  )
}
