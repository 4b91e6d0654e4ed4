// A step of the set-up: what to do, and the button with which to begin.

import { ArrowRight, Check, ExternalLink } from 'lucide-react'
import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { CopyValue } from '../markdown/code-block.tsx'
import { takeFocus } from '../ui/behaviour/keep-focus.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { runSetup, useSetup } from './use-setup.ts'

export interface Instruction {
  title: string
  text: string
  /** What to copy, and into which field of Google's page. */
  values?: { field: string; value: string }[]
}

interface StepProps {
  number: number
  title: string
  isDone: boolean
  /** Only the step that comes next shows more than its title. */
  isNext: boolean
  hint: string
  /** Changes when the step has something new to show. */
  news?: string
  /** The button that the user needs next. */
  primary: ReactNode
  redo?: ReactNode
  instructions?: Instruction[]
  language: InterfaceLanguage
  /** Further buttons. */
  others?: ReactNode
  children?: ReactNode
}

export function Step({ number, title, isDone, isNext, hint, news, primary, redo, ...more }: StepProps) {
  const { instructions, language, others, children } = more
  const isOpen = isNext && !isDone
  const item = useRef<HTMLLIElement>(null)
  const head = useRef<HTMLDivElement>(null)
  // The panel is lower than its steps, and what has to be done next must be seen without scrolling.
  // biome-ignore lint/correctness/useExhaustiveDependencies: news are below the step's title
  useEffect(() => {
    if (!isOpen) return
    // Above the first step, the user chooses how to connect. This stays in view as far as there is room.
    if (number === 1) head.current!.scrollIntoView({ block: 'nearest' })
    else item.current!.scrollIntoView({ block: 'start' })
  }, [isOpen, number, news])
  // The step before this one has closed, and the button that ended it is gone.
  useLayoutEffect(() => {
    if (isOpen) takeFocus(head.current!.querySelector('button')!)
  }, [isOpen])
  return (
    <li ref={item} aria-current={isOpen ? 'step' : undefined} className="flex gap-3 py-3">
      <Marker number={number} isDone={isDone} isOpen={isOpen} />
      <div className="min-w-0 flex-1">
        <div ref={head} className="flex min-h-7.5 scroll-mb-12 flex-wrap items-center gap-x-4 gap-y-2">
          <h3
            className={classes(
              'min-w-0 flex-1 basis-40 font-medium',
              isDone || isOpen ? 'text-ink' : 'text-faint',
            )}
          >
            {title}
          </h3>
          {isDone && redo}
          {isOpen && (
            <span className="flex items-center gap-2.5">
              <ArrowRight size={15} aria-hidden className="text-accent motion-safe:animate-point" />
              {primary}
            </span>
          )}
        </div>
        {isOpen && (
          <>
            <p className="mt-1 text-pretty text-muted">{hint}</p>
            {children}
            {instructions && <Instructions rows={instructions} language={language} />}
            {others && (
              <div className="mt-2.5 flex flex-wrap items-center gap-x-4 gap-y-2 text-muted">{others}</div>
            )}
          </>
        )}
      </div>
    </li>
  )
}

function Marker({ number, isDone, isOpen }: { number: number; isDone: boolean; isOpen: boolean }) {
  return (
    <span
      className={classes(
        'mt-1 grid size-5.5 shrink-0 place-items-center rounded-full text-sm tabular-nums',
        isDone && 'bg-ink text-surface',
        isOpen && 'border-2 border-ink font-semibold text-ink',
        !isDone && !isOpen && 'border border-line text-faint',
      )}
    >
      {isDone ? <Check size={13} aria-label="✓" /> : number}
    </span>
  )
}

function Instructions({ rows, language }: { rows: Instruction[]; language: InterfaceLanguage }) {
  return (
    <ol className="mt-2.5 grid list-decimal gap-1.5 pl-5 marker:text-faint">
      {rows.map(({ title, text, values = [] }) => (
        <li key={title} className="text-pretty text-muted">
          <span className="font-medium text-ink">
            <WithKeys text={title} />
          </span>
          {' — '}
          <WithKeys text={text} />
          {values.map(({ field, value }) => (
            <CopyValue key={field} value={value} field={field} lang={language} />
          ))}
        </li>
      ))}
    </ol>
  )
}

/** Shows the words in 「 」 as those of a button or a field on Google's page. */
function WithKeys({ text }: { text: string }) {
  // Every second part stood in brackets.
  return text.split(/「([^」]+)」/).map((part, at) =>
    at % 2 ? (
      <span
        key={part}
        className="rounded-sm border border-accent/30 bg-accent/8 px-1 text-sm font-semibold wrap-anywhere text-accent"
      >
        {part}
      </span>
    ) : (
      part
    ),
  )
}

type SetupButtonProps = ComponentProps<typeof Button> & {
  action: string
  argument?: string
  /** The action opens a page of Google in the browser. */
  isPage?: boolean
}

/** A button that has the core carry out an action. Only one action runs at a time. */
export function SetupButton({ action, argument, isPage, disabled, ...button }: SetupButtonProps) {
  const isRunning = useSetup(({ running }) => running !== null)
  return (
    <Button
      icon={isPage && <ExternalLink size={13} aria-hidden />}
      {...button}
      disabled={disabled || isRunning}
      onClick={() => void runSetup(action, argument)}
    />
  )
}

/** Does the same as a button, for what is needed less often. */
export function SetupLink({
  action,
  argument,
  children,
}: {
  action: string
  argument?: string
  children: ReactNode
}) {
  const isRunning = useSetup(({ running }) => running !== null)
  return (
    <LinkButton disabled={isRunning} onClick={() => void runSetup(action, argument)}>
      {children}
    </LinkButton>
  )
}
