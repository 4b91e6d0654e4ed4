import { ombrel } from '../ombrel.ts'

/** Marks what is being recorded and leads to the live window. */
export function RecordingPill({ title }: { title: string }) {
  return (
    <button
      type="button"
      title={title}
      onClick={() => void ombrel.live.open()}
      className="flex h-7.5 shrink-0 items-center gap-2 rounded-full bg-accent/12 px-3 font-medium text-accent transition-colors hover:bg-accent/20"
    >
      <span className="size-2 animate-breathe rounded-full bg-accent" />
      Recording
    </button>
  )
}
