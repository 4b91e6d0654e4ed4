// Shows a key that the user can press: <KeyCap>Ctrl</KeyCap> <KeyCap>M</KeyCap>.

export function KeyCap({ children }: { children: string }) {
  return (
    <kbd className="inline-flex h-4.5 min-w-4.5 shrink-0 items-center justify-center rounded-sm border border-line border-b-ink/20 bg-card px-1 font-sans text-xs whitespace-nowrap text-muted">
      {children}
    </kbd>
  )
}
