import { StickyPad } from './sticky-pad.tsx'

export function Todos() {
  return (
    <div className="@container h-full overflow-y-auto">
      <div className="mx-auto max-w-250 px-8 pt-7 pb-12 max-sm:px-4 @3xl:px-12">
        <h1 className="mb-6 text-2xl font-semibold text-ink">To-dos</h1>
        <StickyPad />
      </div>
    </div>
  )
}
