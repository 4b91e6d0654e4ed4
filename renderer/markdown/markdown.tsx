// Text written by people and models, in the typography of the interface.

import { type ComponentProps, memo, useContext } from 'react'
import ReactMarkdown, { type Components, type ExtraProps } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { hasCjk } from '../../src/shared/text.ts'
import { classes } from '../ui/classes.ts'
import { ChartBlock } from './chart.tsx'
import { CopyablePre, CopyValue } from './code-block.tsx'
import { Link } from './link.tsx'
import { remarkKeyFigures } from './remark-key-figures.ts'
import { TextContext } from './text-context.ts'
import { WikiImage } from './wiki-image.tsx'

interface MarkdownProps extends Partial<TextContext> {
  content: string
  className?: string
}

export const Markdown = memo(function Markdown({
  content,
  className,
  lang = hasCjk(content) ? 'zh' : 'en',
  loadRemoteImages = false,
  boldFigures = false,
  ...context
}: MarkdownProps) {
  return (
    <TextContext value={{ lang, loadRemoteImages, boldFigures, ...context }}>
      <div className={classes('text-read wrap-anywhere select-text *:first:mt-0 *:last:mb-0', className)}>
        <ReactMarkdown
          components={COMPONENTS}
          remarkPlugins={boldFigures ? SUMMARY_PLUGINS : PLUGINS}
          // Links and images decide for themselves what they do with an address.
          urlTransform={(url) => url}
        >
          {withoutComments(content)}
        </ReactMarkdown>
      </div>
    </TextContext>
  )
})

// A single tilde is common in plain text ("~5 people") and no strikethrough.
const PLUGINS: ComponentProps<typeof ReactMarkdown>['remarkPlugins'] = [[remarkGfm, { singleTilde: false }]]
const SUMMARY_PLUGINS = [...PLUGINS, remarkKeyFigures]

function withoutComments(markdown: string): string {
  return markdown.replace(/<!--[\s\S]*?-->(?:\r?\n)?/g, '')
}

// They stand outside the component, so that a new rendering keeps what is on the page: a loaded image, a copied mark.
const COMPONENTS: Components = {
  h1: SectionLabel,
  h2: SectionLabel,
  h3: Subheading,
  h4: Subheading,
  h5: Subheading,
  h6: Subheading,
  p: ({ children }) => <p className="my-2.5">{children}</p>,
  ul: ({ children }) => (
    <ul className="my-2.5 list-disc space-y-1 pl-5 in-[li]:my-1 marker:text-faint">{children}</ul>
  ),
  ol: ({ children, start }) => (
    <ol start={start} className="my-2.5 list-decimal space-y-1 pl-5 in-[li]:my-1 marker:text-faint">
      {children}
    </ol>
  ),
  li: ({ className, children }) => (
    <li className={className?.includes('task-list-item') ? '-ml-5 list-none [&_ul]:ml-5' : undefined}>
      {children}
    </li>
  ),
  input: ({ checked }) => (
    <input type="checkbox" checked={checked} disabled className="mr-1.5 align-[-2px] accent-ink" />
  ),
  strong: ({ children }) => <strong className="font-semibold text-ink">{children}</strong>,
  code: ({ children }) => (
    <code className="rounded-sm bg-ink/6 px-1 py-0.5 font-mono text-[0.88em]">{children}</code>
  ),
  hr: () => <hr className="my-5 border-line" />,
  a: ({ href, children }) => <Link href={href}>{children}</Link>,
  img: ({ src, alt }) => <WikiImage src={src} alt={alt} />,
  pre: CodeBlock,
  blockquote: Quote,
  table: ({ children }) => (
    <div className="my-3 overflow-x-auto rounded-lg border border-line">
      <table className="w-full border-collapse text-base wrap-break-word">{children}</table>
    </div>
  ),
  th: ({ children, style }) => (
    <th
      style={style}
      className="border-b border-line px-3 py-1.5 text-left font-medium whitespace-nowrap text-muted"
    >
      {children}
    </th>
  ),
  tr: ({ children }) => <tr className="even:bg-ink/3">{children}</tr>,
  td: ({ children, style }) => (
    <td style={style} className="px-3 py-1.5 align-top">
      {children}
    </td>
  ),
}

function SectionLabel({ children }: ComponentProps<'h2'>) {
  return <h3 className="mt-6 mb-2 text-xs font-semibold tracking-widest text-muted uppercase">{children}</h3>
}

function Subheading({ children }: ComponentProps<'h3'>) {
  return <h4 className="mt-4 mb-1.5 font-semibold text-ink">{children}</h4>
}

function CodeBlock({ node }: ExtraProps) {
  const { lang } = useContext(TextContext)
  const code = node?.children[0]
  if (code?.type !== 'element') return null
  const [content] = code.children
  const text = content?.type === 'text' ? content.value : ''
  const language = code.properties.className
  if (Array.isArray(language)) {
    if (language.includes('language-chart')) return <ChartBlock raw={text.trim()} />
    if (language.includes('language-copy')) return <CopyValue value={text.trim()} lang={lang} />
  }
  return <CopyablePre text={text} />
}

function Quote({ children }: ComponentProps<'blockquote'>) {
  const { boldFigures } = useContext(TextContext)
  // In a summary of two languages a quote is the second language of the line above it.
  if (boldFigures)
    return (
      <blockquote className="-mt-1.5 mb-2.5 text-base text-muted *:my-0 in-[li]:mt-0 in-[li]:mb-1.5">
        {children}
      </blockquote>
    )
  return <blockquote className="my-3 border-l-2 border-line pl-3.5 text-muted italic">{children}</blockquote>
}
