import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

/** One of the cards at the top of Home, with which the user starts something: a recording, a dictation or a snap. */
export function ActionCard({
  title,
  icon: Icon,
  aside,
  className = '',
  children,
}: {
  title: string
  icon: LucideIcon
  aside?: ReactNode
  className?: string
  children: ReactNode
}) {
  return (
    <section
      aria-label={title}
      className={`flex min-w-0 flex-col rounded-lg border border-line bg-card p-4 shadow-card ${className}`}
    >
      <header className="mb-3 flex items-center gap-2 text-muted">
        <Icon size={15} aria-hidden />
        <h2 className="flex-1 font-medium">{title}</h2>
        {aside}
      </header>
      {children}
    </section>
  )
}
