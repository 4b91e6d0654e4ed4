import type { ReactNode } from 'react'

/** A line in the conversation that comes from the application, not from the user or the assistant. */
export function SystemLine({ children }: { children: ReactNode }) {
  return (
    <p className="mx-auto w-fit max-w-full rounded-lg bg-ink/5 px-3 py-1.5 text-center text-balance wrap-anywhere whitespace-pre-wrap text-muted select-text">
      {children}
    </p>
  )
}
