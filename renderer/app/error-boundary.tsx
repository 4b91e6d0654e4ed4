// Catches the error of a screen that can't be drawn and shows a message in its place, so that the rest of the window keeps
// working.

import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '../ui/button.tsx'
import { languageNow } from '../ui/language.ts'
import { forgetFailedLoads } from './late-screen.tsx'

const TEXTS = {
  en: {
    small: "This part couldn't be shown — tap to try again",
    title: (label: string) => `${label.charAt(0).toUpperCase() + label.slice(1)} couldn't be shown`,
    explanation:
      "Something in it didn't load as expected. Nothing is lost — the rest of Ombrel is still running.",
    retry: 'Try again',
    reload: 'Reload Ombrel',
  },
  zh: {
    small: '这里没能显示——点一下重试',
    title: () => '这个页面没能显示',
    explanation: '有内容没能正常加载。什么都没有丢，Ombrel 的其他部分还在正常运行。',
    retry: '重试',
    reload: '重新加载 Ombrel',
  },
}

interface ErrorBoundaryProps {
  /** What the user would call the screen, in English: "the live window". */
  label: string
  /** For small windows: the message is one line instead of a card. */
  compact?: boolean
  children: ReactNode
}

interface ErrorBoundaryState {
  error: Error | null
}

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { error: null }

  static getDerivedStateFromError(thrown: unknown): ErrorBoundaryState {
    return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) }
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo) {
    const { error } = ErrorBoundary.getDerivedStateFromError(thrown)
    console.error(`[renderer] ${this.props.label} failed to render: ${error?.message}${componentStack ?? ''}`)
    forgetFailedLoads()
  }

  // New children are worth another try. An error that these same children have just thrown stays, or this would never end.
  override componentDidUpdate(before: ErrorBoundaryProps, { error }: ErrorBoundaryState) {
    if (error && error === this.state.error && before.children !== this.props.children) this.retry()
  }

  retry = () => this.setState({ error: null })

  override render() {
    const { error } = this.state
    const { label, compact, children } = this.props
    if (!error) return children
    const texts = TEXTS[languageNow()]
    if (compact) {
      return (
        <button
          type="button"
          title={error.message}
          onClick={this.retry}
          className="no-drag m-2 rounded-lg bg-surface px-3 py-2 text-sm text-muted shadow-float hover:text-ink"
        >
          {texts.small}
        </button>
      )
    }
    return (
      <div className="grid h-full place-items-center p-6">
        <section className="no-drag max-w-100 rounded-xl border border-line bg-card p-6 text-center shadow-card">
          <h2 className="text-lg font-semibold text-ink">{texts.title(label)}</h2>
          <p className="mt-1.5 text-balance text-muted">{texts.explanation}</p>
          <div className="mt-5 flex flex-wrap justify-center gap-2">
            <Button onClick={this.retry}>{texts.retry}</Button>
            <Button variant="quiet" onClick={() => window.location.reload()}>
              {texts.reload}
            </Button>
          </div>
        </section>
      </div>
    )
  }
}
