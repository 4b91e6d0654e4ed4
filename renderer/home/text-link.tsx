import { ArrowRight } from 'lucide-react'

/** A small link with an arrow that opens another screen. */
export function TextLink({ onClick, children }: { onClick: () => void; children: string }) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="inline-flex items-center gap-1 text-sm text-faint transition-colors hover:text-ink"
    >
      {children}
      <ArrowRight size={12} aria-hidden />
    </button>
  )
}
