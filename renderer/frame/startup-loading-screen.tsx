/*
 * Fills the window with the logo, a title and one line of text in the interface language, above a
 * bar whose animation is purely decorative: it has a fixed width of one third and measures no
 * progress.
 */
import { useLanguage } from '../ui/language.ts'
import { Logo } from '../ui/logo.tsx'

const TEXTS = {
  en: { title: 'Starting Ombrel', line: 'Preparing your workspace...' },
  zh: { title: '正在启动 Ombrel', line: '正在准备你的空间…' },
}

/**
 * Takes no props and keeps no state, so whoever renders it decides how long it stays. The outer
 * element is a drag region because this screen covers the full height and leaves nothing else to
 * move the window by.
 */
export function StartupLoadingScreen() {
  const { title, line } = TEXTS[useLanguage()]
  return (
    <div className="drag-region grid h-full place-items-center bg-canvas">
      <div role="status" className="flex animate-fade flex-col items-center">
        <div className="grid size-14 place-items-center rounded-xl bg-surface shadow-float">
          <Logo size={28} />
        </div>
        <h1 className="mt-5 text-lg font-semibold text-ink">{title}</h1>
        <p className="mt-0.5 text-muted">{line}</p>
        <div className="mt-5 h-0.5 w-40 overflow-hidden rounded-full bg-ink/8">
          <div className="h-full w-1/3 animate-travel rounded-full bg-accent" />
        </div>
      </div>
    </div>
  )
}
