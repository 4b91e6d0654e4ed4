import { Spinner } from '../../ui/spinner.tsx'
import { useAdding } from './adding.ts'

/** Names the documents that are being added, for as long as that takes. */
export function AddingLine() {
  const names = useAdding((adding) => adding.names)
  return (
    <p role="status" className="text-sm text-muted">
      {names.length > 0 && (
        <span className="flex items-center gap-2 border-t border-line px-4 py-2.5">
          <Spinner />
          <span className="truncate">
            {names.length === 1 ? `Adding ${names[0]}…` : `Adding ${names.length} documents…`}
          </span>
        </span>
      )}
    </p>
  )
}
