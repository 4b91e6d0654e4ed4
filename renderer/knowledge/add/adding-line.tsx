/*
 * Shows below the list of pages what is being added and what was refused, both read from the store
 * `useAdding`. The two parts are independent: refusals stay after the work has ended, until the
 * user closes them, while the status line goes when no names are left.
 */
import { X } from 'lucide-react'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Spinner } from '../../ui/spinner.tsx'
import { useAdding } from './adding.ts'

const TEXTS = {
  en: {
    addingOne: (name: string) => `Adding ${name}…`,
    // `number` counts from one.
    addingMany: (name: string, number: number, count: number) => `Adding ${number} of ${count}: ${name}…`,
    notAdded: 'Not added',
    close: 'Close the list of what was not added',
  },
  zh: {
    addingOne: (name: string) => `正在添加 ${name}…`,
    addingMany: (name: string, number: number, count: number) =>
      `正在添加第 ${number} 份，共 ${count} 份：${name}…`,
    notAdded: '没能添加',
    close: '关闭没能添加的文件列表',
  },
}

/** Names the document that is being added, for as long as that takes, and says why others were refused. */
export function AddingLine() {
  const { names, done, refusals } = useAdding()
  const texts = TEXTS[useLanguage()]
  // Once the last document is done, `done` equals the number of names until `whileAdding` removes
  // them. The cap keeps the index inside the list: with three names and three done it is 2, and
  // the line says 3 of 3. Without names it is -1, but then no name is read.
  const at = Math.min(done, names.length - 1)
  return (
    <>
      {refusals.length > 0 && (
        <div role="alert" className="flex items-start gap-2 border-t border-line py-2 pr-2 pl-4 text-sm">
          <ul
            aria-label={texts.notAdded}
            className="grid max-h-40 min-w-0 flex-1 gap-1 overflow-y-auto py-0.5"
          >
            {refusals.map((refusal, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: sentences are only added at the end, and two can be the same
              <li key={place} className="wrap-anywhere text-danger">
                {refusal}
              </li>
            ))}
          </ul>
          <IconButton
            size="sm"
            label={texts.close}
            icon={<X size={14} />}
            onClick={() => useAdding.setState({ refusals: [] })}
          />
        </div>
      )}
      <p role="status" className="text-sm text-muted">
        {names.length > 0 && (
          <span className="flex items-center gap-2 border-t border-line px-4 py-2.5">
            <Spinner />
            <span className="truncate">
              {names.length === 1
                ? texts.addingOne(names[0]!)
                : texts.addingMany(names[at]!, at + 1, names.length)}
            </span>
          </span>
        )}
      </p>
    </>
  )
}
